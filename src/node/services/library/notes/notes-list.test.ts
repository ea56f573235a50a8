/*
 * Runs NotesList on real files in a temporary folder, twice with the same saved index, to show
 * which sidecars are listed and which are parsed at all. A spy on loadEventData records the parsed
 * ones.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { EventDataLoader } from '../sidecar/event-data-loader.ts';
import { EmptyNotesIndex } from './empty-notes-index.ts';
import { NotesList } from './notes-list.ts';

const note = { v: 2, id: 'n', timestamp: 1, content: 'Rotate', createdAt: 5 };
const log = { debug() {}, info() {}, warn() {}, error() {} };

test('lists every match with notes, and reads those without only once, whatever restarts', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tolvanex-notes-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  await mkdir(join(folder, 'pros/final'), { recursive: true });
  const write = (name: string, notes: unknown, more = {}) =>
    writeFile(join(folder, `${name}.json`), JSON.stringify({ schemaVersion: 2, events: [], ...more, notes }, null, 2));
  await write('noted', [note], { metadata: { timestamp: 9 } });
  await write('deleted', [{ ...note, deletedAt: 6 }]);
  await write('empty', []);
  // Here "notes" is first a value and only then the key, so the text search must go on past the
  // first hit.
  await write('called notes', [], { matchContext: { povPlayerName: 'notes' } });
  await write('pros/final/final', [note]);
  await writeFile(join(folder, 'noted.mka'), '');
  await writeFile(join(folder, 'broken.json'), '{"notes": [1');

  const start = () => {
    const eventData = new EventDataLoader({ log });
    const load = vi.spyOn(eventData, 'loadEventData');
    const index = new EmptyNotesIndex({ path: join(folder, 'profile/empty.json'), log });
    const list = new NotesList({
      // The second folder doesn't exist and must count as an empty one.
      matchFolders: () => [folder, join(folder, 'gone')],
      proFolder: () => join(folder, 'pros'),
      eventData,
      index,
      calloutsOf: () => null,
      onChanged() {},
      log,
    });
    const loadedNames = () => load.mock.calls.map(([path]) => path.slice(folder.length + 1)).toSorted();
    return { list, index, loadedNames };
  };
  const first = start();
  await first.list.refresh();
  expect(first.list.list).toMatchObject([
    { videoName: 'noted', videoPath: join(folder, 'noted.mka'), videoExists: true, notes: [{ id: 'n' }] },
    { videoName: 'final', videoExists: false, metadata: null },
  ]);
  // The sidecars with an empty notes array are missing here: the text search ruled them out before
  // parsing.
  expect(first.loadedNames()).toEqual(['broken.json', 'deleted.json', 'noted.json', 'pros/final/final.json']);

  // The second list reads the index from disk, so it has to be written by then.
  await first.index.indexSaved();
  const second = start();
  await second.list.refresh();
  expect(second.list.list).toEqual(first.list.list);
  // deleted.json was parsed once, found to list nothing and put into the index. broken.json is
  // tried again, since a failed load is never indexed.
  expect(second.loadedNames()).toEqual(['broken.json', 'noted.json', 'pros/final/final.json']);
});

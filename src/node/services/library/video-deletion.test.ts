/*
 * Deletes one match in a real temporary folder, then lets `finishCutOff` clear up after two marks
 * left beside other matches. Only the collaborators that the deletion calls are faked, and the
 * fake tree lists the folder at the moment the match is being forgotten.
 */
import { mkdir, mkdtemp, readdir, rm, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createAppEvents } from '../../app-events.ts';
import { HeldFiles } from './file-holds.ts';
import { VideoDeletion } from './video-deletion.ts';

test('a deletion that was cut off after the video takes the notes at the next start', async () => {
  const library = await mkdtemp(join(tmpdir(), 'tolvanex-deletion-'));
  onTestFinished(() => rm(library, { recursive: true }));
  const pathOf = (name: string) => join(library, name);
  const appEvents = createAppEvents();
  const deleted: string[] = [];
  appEvents.on('videoDeleted', (path) => deleted.push(path));
  let whileForgotten: string[] = [];
  const deletion = new VideoDeletion({
    isOurs: () => true,
    holds: new HeldFiles(() => false),
    tree: { change: async () => void (whileForgotten = await readdir(library)) },
    settings: { getSettings: () => ({}) },
    appEvents,
    log: { debug() {}, info() {}, warn() {}, error() {} },
  } as unknown as ConstructorParameters<typeof VideoDeletion>[0]);

  for (const name of ['a.mkv', 'a.json', 'kept.mkv', 'kept.json', 'cut off.json', 'moved away.json']) {
    await writeFile(pathOf(name), '');
  }
  // A folder, so its removal has to be recursive.
  await mkdir(pathOf('cut off.notes'));
  await deletion.delete(pathOf('a.mkv'));
  expect(whileForgotten.filter((name) => name.startsWith('a.'))).toEqual(['a.mkv.deleting']);

  for (const name of ['kept.mkv.deleting', 'cut off.mkv.deleting']) {
    await writeFile(pathOf(name), '');
    // Times of one second after the epoch make the marks look left by an earlier run.
    await utimes(pathOf(name), 1, 1);
  }
  await deletion.finishCutOff(library);
  // `kept` still has its video and loses only its mark; `cut off` has none, so its record and
  // notes go; `moved away` has no mark and stays.
  expect((await readdir(library)).toSorted()).toEqual(['kept.json', 'kept.mkv', 'moved away.json']);
  expect(deleted).toEqual([pathOf('a.mkv'), pathOf('cut off.mkv')]);
});

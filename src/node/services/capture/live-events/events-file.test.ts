/*
 * Runs EventsFile against a real temporary folder, a new one for each test. A second EventsFile on
 * the same folder plays the next run of the app: it has no record in memory, so its load() shows
 * what really got to disk. Writes go on in the background, so tests wait for settled(), a snapshot
 * or discard() before they look.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import { keptSnapshotMs } from '../tuning.ts';
import { EventsFile } from './events-file.ts';

let folder: string;
let lines: string[];
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'tolvanex-events-'));
  lines = [];
});
afterEach(() => rm(folder, { recursive: true }));

const open = (now = 0) => {
  const note = (line: string) => void lines.push(line);
  return new EventsFile({ folder, now: () => now, log: { debug() {}, info: note, warn: note, error: note } });
};
const explosion = (timestamp: number): MatchEvent => ({ type: 'bombExplode', timestamp, round: 1 });
const begun = (gameStartTime: number) => ({ map: 'de_nuke', gameMode: 'wingman', gameStartTime }) as const;
const readSidecar = async (path: string) => JSON.parse(await readFile(path, 'utf8')) as Sidecar;

test('the next run of the app reads everything that was added', async () => {
  const file = open();
  file.begin(begun(1000));
  // None of these calls is awaited, so changes pile up while a write is pending; settled() then
  // waits for the write that holds the newest state.
  for (let i = 0; i < 50; i++) {
    file.add(
      [explosion(i)],
      { matchContext: { povPlayerName: 'Zoë' } },
      { ctScore: i, tScore: 2, playerTeam: 'T', atMs: i },
    );
  }
  await file.settled();
  expect(await open().load()).toMatchObject({
    schemaVersion: 2,
    notes: [],
    videoStartTime: 1000,
    metadata: { mapName: 'de_nuke', gameMode: 'wingman', ctScore: 49, tScore: 2, playerTeam: 'T', timestamp: 49 },
    matchContext: { povPlayerName: 'Zoë' },
    events: { length: 50 },
  });
});

test('a match that begins while the last one is put aside loses nothing', async () => {
  const file = open();
  file.begin(begun(1000));
  file.add([explosion(1)], {});
  // Not awaited on purpose: takeSnapshot lets go of the record before its first await, so the next
  // begin() starts a new one while the old match is still being written.
  const snapshot = file.takeSnapshot(1500);
  file.begin(begun(2000));
  file.add([explosion(2)], {});
  expect(await readSidecar(await snapshot)).toMatchObject({ events: [explosion(1)], metadata: { timestamp: 1500 } });
  await file.settled();
  expect(await open().load()).toMatchObject({ videoStartTime: 2000, events: [explosion(2)] });
  await file.discard();
  expect((await open().load()).events).toEqual([]);
});

test('an ended match keeps the events on disk when the drive is full', async () => {
  const file = open();
  file.begin(begun(1000));
  file.add([explosion(1)], {});
  await file.settled();
  // A folder under the name of the temporary file makes the last write fail. The snapshot is then
  // the file as settled() left it, moved to its new name.
  await mkdir(join(folder, 'temp_events.json.tmp'));
  expect(await readSidecar(await file.takeSnapshot(1500))).toMatchObject({ events: [explosion(1)] });
  expect((await open().load()).events).toEqual([]);
});

test.each(['{"events": [', '{"notes": []}'])('a damaged file is kept and begun anew: %s', async (text) => {
  await writeFile(join(folder, 'temp_events.json'), text);
  expect(await open().load()).toEqual({ schemaVersion: 2, events: [], notes: [] });
  // load() writes no new file, so the one set aside is all the folder holds.
  const [kept = ''] = await readdir(folder);
  expect(await readFile(join(folder, kept), 'utf8')).toBe(text);
  expect(lines).toEqual(['Temp events file corrupt/unreadable, backing it up and starting fresh:']);
});

test('only old files that no save needs are cleared away', async () => {
  const old = ['temp_events_1.json', 'temp_events_2.json', 'temp_events.json', 'x.json.tmp'];
  for (const name of [...old, 'temp_events_900.json']) {
    await writeFile(join(folder, name), '{}');
    // utimes counts in seconds: the old files date from 0 ms, the file of match 900 from 1000 ms.
    await utimes(join(folder, name), 0, old.includes(name) ? 0 : 1);
  }
  await writeFile(join(folder, 'y.json.tmp'), '{}');
  // At this time the old files are 800 ms past the limit and match 900 is 200 ms short of it.
  // Match 2 is old enough too, but in use.
  await open(keptSnapshotMs + 800).cleanUp(new Set([join(folder, 'temp_events_2.json')]));
  const left = ['temp_events.json', 'temp_events_2.json', 'temp_events_900.json', 'y.json.tmp'];
  expect((await readdir(folder)).toSorted()).toEqual(left);
  expect(lines).toEqual(['Found orphaned extraction snapshot from previous session: temp_events_1.json']);
});

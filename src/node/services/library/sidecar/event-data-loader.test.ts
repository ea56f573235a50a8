/*
 * Runs EventDataLoader against a real file in a temporary folder, with a log made of mocks. Each
 * test hands the loader a path and the text of a sidecar, then checks the returned events, the log
 * calls and, where a rewrite matters, the file afterwards. Migration changes the file in the
 * background, while the repair of a knife round shows only in the returned data, so the two are
 * checked differently.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { EventDataLoader } from './event-data-loader.ts';

let folder: string;
let path: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'tolvanex-sidecar-'));
  // The loader gets the text as an argument, so a test needs this file on disk only when it checks
  // what is or isn't written.
  path = join(folder, 'match.json');
});
afterEach(() => rm(folder, { recursive: true }));

function createLoader() {
  const log = { debug: vi.fn(), info: vi.fn(), warn: vi.fn(), error: vi.fn() };
  return { log, loader: new EventDataLoader({ log }) };
}

const at = (timestamp: number, round = 1) => ({ timestamp, round });

/**
 * Each of the first five lacks the field by which `migrateEvent` knows the newer shape, so each
 * takes a different branch; `bombPlant` matches none and passes through.
 */
const oldEvents = [
  { type: 'roundStart', ...at(1) },
  { type: 'kill', ...at(2), playerName: 'Anna', kills: 4 },
  { type: 'death', ...at(3), deaths: 2 },
  { type: 'assist', ...at(4), playerName: 'Anna', assists: 1 },
  { type: 'roundEnd', ...at(5), ctScore: 3, tScore: 2 },
  { type: 'bombPlant', ...at(6) },
];
/**
 * The kill's total of 4 becomes `roundKillCount`, the death loses its total and gains a filler
 * name, and stored scores of 3 and 2 survive while absent ones become 0.
 */
const newEvents = [
  { type: 'roundStart', ...at(1), ctScore: 0, tScore: 0, playerTeam: 'CT' },
  { type: 'kill', ...at(2), playerName: 'Anna', weapon: 'unknown', isHeadshot: false, roundKillCount: 4 },
  { type: 'death', ...at(3), playerName: 'Unknown' },
  { type: 'assist', ...at(4), playerName: 'Anna', isFlashAssist: false },
  { type: 'roundEnd', ...at(5), winTeam: 'CT', ctScore: 3, tScore: 2 },
  { type: 'bombPlant', ...at(6) },
];

test('an older sidecar is listed at once in its new shape and rewritten once', async () => {
  const { loader, log } = createLoader();
  // Without a `schemaVersion` the text counts as version 1. The extra field shows that migration
  // carries along what it doesn't know.
  const text = JSON.stringify({ metadata: { id: 'a' }, events: oldEvents, fromANewerService: 1 });
  await writeFile(path, text);
  const current = { schemaVersion: 2, metadata: { id: 'a' }, events: newEvents, notes: [], fromANewerService: 1 };
  // Two lists may load it at the same time.
  for (let i = 0; i < 2; i++) {
    // Both calls get the old text, so both answer `migrated: true`, whatever the first rewrite has
    // done to the file by then.
    expect(loader.loadEventData(path, text)).toEqual({ eventData: current, migrated: true });
  }
  // `loadEventData` doesn't wait for its rewrite, so the test polls for the message that follows
  // the write.
  await vi.waitFor(() => expect(log.info).toHaveBeenCalledWith(`Migrated event data schema: ${path}`));
  const written = await readFile(path, 'utf8');
  expect(JSON.parse(written)).toEqual(current);
  expect(loader.loadEventData(path, written)).toEqual({ eventData: current, migrated: false });
  // The second rewrite finds a current file under the lock, and its updater answers null, so
  // nothing more is logged.
  expect(log.info).toHaveBeenCalledTimes(1);
});

// Version 3 is above the loader's own 2 and must pass too. The old-shaped events would change if
// migration ran, and `notes` would appear.
test.each([2, 3])('events of version %i are taken as they are', (schemaVersion) => {
  const { loader } = createLoader();
  const loaded = loader.loadEventData(path, JSON.stringify({ schemaVersion, events: oldEvents }));
  expect(loaded).toEqual({ eventData: { schemaVersion, events: oldEvents }, migrated: false });
});

// The first text fails in `JSON.parse`; the other two parse, but have a number as map name or an
// object as id, which `isNamed` turns down.
test.each([
  '{"events": [',
  '{"schemaVersion": 2, "metadata": {"id": "a", "mapName": 5}}',
  '{"schemaVersion": 2, "metadata": {"id": {}, "mapName": "de_nuke"}}',
])('a damaged sidecar is reported: %s', (text) => {
  const { loader, log } = createLoader();
  expect(loader.loadEventData(path, text)).toBeNull();
  expect(log.error).toHaveBeenCalledWith(`Error loading event data from ${path}:`, expect.any(Error));
});

test('a knife round counted as round 1 lists as round 0, with the real round 1 after it', async () => {
  const { loader, log } = createLoader();
  const kill = { type: 'kill', playerName: 'Anna', weapon: 'weapon_knife', isHeadshot: false };
  // Everything before 127 s claims round 1, although a round ends at 30 s and another at 120 s.
  // The knife kills carry counts of 3 and 4, to show that they are counted anew.
  const events = [
    { type: 'roundStart', ...at(1000), playerTeam: 'CT', ctScore: 0, tScore: 0 },
    { ...kill, ...at(20_000), roundKillCount: 3 },
    { ...kill, ...at(25_000), roundKillCount: 4 },
    { type: 'roundEnd', ...at(30_000), winTeam: 'CT', ctScore: 1, tScore: 0 },
    { ...kill, ...at(90_000), roundKillCount: 1 },
    { type: 'roundEnd', ...at(120_000), winTeam: 'CT', ctScore: 1, tScore: 0 },
    { type: 'roundStart', ...at(127_000, 2), playerTeam: 'CT', ctScore: 1, tScore: 0 },
  ];
  const text = JSON.stringify({ schemaVersion: 2, events });
  await writeFile(path, text);
  // The result of this first load is dropped: the second must repair the events again, yet add no
  // second debug line.
  loader.loadEventData(path, text);
  const { eventData } = loader.loadEventData(path, text)!;
  const brief = eventData.events.map((event) => [
    event.round,
    event.type,
    ...(event.type === 'kill' ? [event.roundKillCount] : []),
  ]);
  // The start and `freezetimeEnd` of round 1 are put in by the repair. The kill at 90 s lies after
  // the match start, so it keeps its round and its count.
  expect(brief).toEqual([
    [0, 'roundStart'],
    [0, 'kill', 1],
    [0, 'kill', 2],
    [0, 'roundEnd'],
    [1, 'roundStart'],
    [1, 'freezetimeEnd'],
    [1, 'kill', 1],
    [1, 'roundEnd'],
    [2, 'roundStart'],
  ]);
  expect(log.debug.mock.calls).toEqual([
    ['Recovered round 1 after knife restart in match.json (detected by lateRoundEvents, placed by afterKnifeEnd)'],
  ]);
  // The text is already version 2, so no rewrite starts, and the repair itself stays in memory.
  expect(await readFile(path, 'utf8')).toBe(text);
});

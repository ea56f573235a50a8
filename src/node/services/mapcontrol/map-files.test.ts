/*
 * Tries MapFiles on real files in a temporary folder, where the user's own folder is searched
 * before the shipped one. Before each test the own folder is emptied and the shipped map written
 * afresh, so a test may damage or override files. Each test opens its own MapFiles, since one
 * remembers what it has read.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeEach, expect, test } from 'vitest';
import { makeMap, planOf, writeMapFiles } from '../../../../test/pretend/maps/map-maker.ts';
import { MapFiles } from './map-files.ts';

const folder = mkdtempSync(join(tmpdir(), 'tolvanex-maps-'));
const shipped = join(folder, 'shipped');
const own = join(folder, 'own');
const mirage = makeMap(planOf('de_mirage'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

let logged: string[];
beforeEach(() => {
  rmSync(own, { recursive: true, force: true });
  mkdirSync(own);
  writeMapFiles(shipped, mirage, { pictures: false });
  logged = [];
});

const open = () => new MapFiles({ folders: [own, shipped], log: (message) => logged.push(message) });
const [x, y] = mirage.facts.regions.house!.center!;

test('places have names', () => {
  const maps = open();
  expect(maps.loadCallouts('de_mirage')?.labelAt(x, y, 0)).toBe('House');
  expect(maps.loadPlaceResolver('de_mirage')?.regionIds).toContain('house');
  expect(maps.loadPlaceResolver('de_mirage')?.siteAt(...mirage.facts.regions['bombsite-b']!.center!, 0)).toBe('B');
  expect(logged).toEqual([]);
});

// Only the callouts are replaced, with the same number of bytes, since loadCallouts refuses a
// length that differs from the grid's. The grid and the facts still come from the shipped folder.
test("the user's own files come first", () => {
  writeFileSync(
    join(own, 'de_mirage.callouts.bin'),
    mirage.membership.map(() => 255),
  );
  expect(open().loadCallouts('de_mirage')?.labelAt(x, y, 0)).toBe('near House');
});

// Callouts that are a byte short can still be read, so nothing is logged; they fail later, when
// their length is compared with the grid.
test.each([
  { file: 'nav12.bin', log: /NAV1: size mismatch \(read \d+, file \d+\)$/ },
  { file: 'callouts.bin', log: undefined },
  { file: 'map.json', log: /de_mirage\.map\.json: / },
])('a damaged $file leaves the map without places', ({ file, log }) => {
  const path = join(shipped, `de_mirage.${file}`);
  writeFileSync(path, readFileSync(path).subarray(0, -1));
  const maps = open();
  expect(maps.loadCallouts('de_mirage')).toBeNull();
  expect(maps.loadPlaceResolver('de_mirage')).toBeNull();
  // Both loaders asked for the damaged file, yet it is logged once: the null is remembered too.
  expect(logged).toEqual(log ? [expect.stringMatching(log)] : []);
  // What was damaged stays so until the next start.
  writeMapFiles(shipped, mirage, { pictures: false });
  expect(maps.loadCallouts('de_mirage')).toBeNull();
});

// The second name would lead from either folder to a file that exists, so its null comes from the
// check of the name and not from a failed search.
test.each(['de_nuke', '../shipped/de_mirage', 'DE_MIRAGE', 'de_mirage/'])('there are no files for %s', (map) => {
  const maps = open();
  expect(maps.resolveMapAsset(map, 'nav12.bin')).toBeNull();
  expect(maps.loadNavGrid(map)).toBeNull();
  expect(logged).toEqual([]);
});

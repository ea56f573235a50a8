/*
 * Compares the extractor with a second, independent reader: both read the same recording, and
 * position, angles and health must agree at ticks drawn at random. One recording is written to a
 * temporary folder; more come from the folder named by an environment variable. Where the second
 * reader is absent or fails, the comparison is skipped. The last test checks fixed totals of one
 * recording and needs that folder.
 */
import { globSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterAll, describe, expect, test } from 'vitest';
import { writeTwoRoundMatch } from '../../test/pretend/demo-writer/two-round-match.ts';
import { secondReader } from '../../test/second-reader.ts';
import { extractMatch, type RawExtract } from './extract-match.ts';

type LibraryRow = Record<'tick' | 'X' | 'Y' | 'Z' | 'yaw' | 'pitch' | 'health', number> & { steamid: string };

const comparedTicks = 100;
const folder = mkdtempSync(join(tmpdir(), 'tolvanex-readers-'));
const written = join(folder, 'written.dem');
// Written while the module loads, not in a hook: the `describe` body below already reads the file
// when tests are collected, before hooks run.
writeTwoRoundMatch(written);
afterAll(() => rmSync(folder, { recursive: true }));

// Real recordings are not part of the repository.
const realFolder = process.env.TOLVANEX_TEST_DEMOS;
const real = realFolder ? globSync(join(realFolder, '*.dem')) : [];

function readByLibrary(path: string): LibraryRow[] | undefined {
  try {
    return secondReader?.parseTicks(path, ['X', 'Y', 'Z', 'yaw', 'pitch', 'health']) as LibraryRow[] | undefined;
  } catch {
    // It does not know every build of the game.
    return undefined;
  }
}

/** Each player's row at each tick, by the names that the library uses. */
function rowsOf({ ticks, players }: RawExtract): Map<string, number[]> {
  const at = Object.fromEntries(ticks.columns.map(({ name }, index) => [name, index]));
  const rows = new Map<string, number[]>();
  for (let row = 0; row < ticks.count; row++) {
    // Undoes the scaling of a column: 1033 with one decimal gives 103.3.
    const value = (name: string) =>
      ticks.rows[row * ticks.columns.length + at[name]!]! / 10 ** ticks.columns[at[name]!]!.decimals;
    // The comparison below builds the same key, tick, space and Steam id, so both must change
    // together.
    const key = `${value('tick')} ${players[value('roster')]!.steamId}`;
    rows.set(
      key,
      ['x', 'y', 'z', 'yaw', 'pitch', 'health'].map((name) => value(name)),
    );
  }
  return rows;
}

describe.each([written, ...real].map((path) => [basename(path), path]))('%s', (_, path) => {
  const rows = readByLibrary(path);

  test.runIf(rows)('everyone is where an independent reader sees them', () => {
    // Each tick is needed, since any tick of the library may be drawn.
    const ours = rowsOf(extractMatch(path, { tickStep: 1 }));
    const ticks = [...new Set(rows!.map(({ tick }) => tick))];
    // A tick can be drawn twice, so the set may hold fewer than 100; the check below therefore
    // counts the set. If the library returned no rows, the set holds one undefined tick, nothing
    // matches it, and the check fails.
    const chosen = new Set(
      Array.from({ length: comparedTicks }, () => ticks[Math.floor(Math.random() * ticks.length)]!),
    );
    const compared = rows!.filter(({ tick }) => chosen.has(tick));
    expect(compared.length).toBeGreaterThanOrEqual(chosen.size);
    for (const { tick, steamid, X, Y, Z, yaw, pitch, health } of compared) {
      const where = `player ${steamid} at tick ${tick}`;
      // A row missing on our side is undefined here, and reading from it fails the test.
      const our = ours.get(`${tick} ${steamid}`)!;
      // Each limit is half a rounding step plus a little room for float error. Health falls under
      // the narrow one, so whole numbers must be equal.
      [X, Y, Z, yaw, pitch, health].forEach((theirs, i) => {
        // Ours are rounded: positions to a tenth, angles to a hundredth.
        expect(Math.abs(our[i]! - theirs), where).toBeLessThan(i < 3 ? 0.0501 : 0.00501);
      });
    }
  });
});

test.runIf(realFolder)('a deathmatch that the other reader cannot read is read whole', () => {
  const { gaps, kills, hurts, shots, players } = extractMatch(join(realFolder!, '14090.dem'), { tickStep: 8 });
  expect(gaps).toEqual([]);
  expect([players.length, kills.length, hurts.length, shots.count]).toEqual([10, 2, 12, 42]);
});

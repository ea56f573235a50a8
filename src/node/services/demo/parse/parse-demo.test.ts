/*
 * Runs parseDemo on whole files and reads the artifacts back from disk. Helpers write demos whose
 * contents are known, so what went into a recording can be compared with what comes out. Further
 * tests use torn, packed and broken files, extractors that fail and a cancelled parse, and look at
 * what is left on disk. They share one temporary folder, where match.dem must be written before
 * the tests that read it. Recordings of real matches, where a folder of them is set, are compared
 * with a second reader.
 */
import { globSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { gzipSync, zstdCompressSync } from 'node:zlib';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { writeTwoRoundMatch, type TwoRoundMatch } from '../../../../../test/pretend/demo-writer/two-round-match.ts';
import { playMatch } from '../../../../../test/pretend/match-maker/play-match.ts';
import { artifactOf } from '../../../../../test/pretend/match-maker/to-artifact.ts';
import { writeRecordingOf } from '../../../../../test/pretend/match-maker/to-recording.ts';
import { secondReader } from '../../../../../test/second-reader.ts';
import type { Artifact, Column, TickTable } from '../../../../shared/records/artifact.ts';
import { readArtifact } from '../artifact/read-artifact.ts';
import { unpackDownload } from './open-demo.ts';
import { parseDemo, type ParseRequest } from './parse-demo.ts';

const folder = mkdtempSync(join(tmpdir(), 'tolvanex-parse-'));
const path = (name: string) => join(folder, name);
/** Other tests parse demos meanwhile. */
const workFolders = () =>
  readdirSync(tmpdir()).filter((name) => name.startsWith(`tolvanex-local-demo-${process.pid}-`));

/**
 * Parses and reads back in one go. A failed answer is thrown, so the test shows its reason, and
 * the summary is checked against the written file each time.
 */
async function artifactFrom(demoPath: string, request: Partial<ParseRequest> = {}): Promise<Artifact> {
  const artifactPath = `${demoPath}.demo.json.gz`;
  const answer = await parseDemo({ demoPath, artifactPath, ...request });
  if (!answer.ok) throw new Error(answer.error);
  const { artifact } = readArtifact(artifactPath)!;
  const { mapName, tickrate, players, rounds, kills } = artifact;
  expect(answer.summary).toEqual({ mapName, tickrate, players, rounds, kills });
  return artifact;
}

let written: TwoRoundMatch;
beforeAll(() => {
  // Written once for the whole run, as the tests below only read it.
  written = writeTwoRoundMatch(path('match.dem'));
});
afterAll(() => rmSync(folder, { recursive: true }));

describe('a played match', () => {
  // The same played match gives both the expected artifact and the recording, so the two can
  // differ only by what writing and parsing do to them.
  const played = playMatch({ rounds: 3 });
  const truth = artifactOf(played);
  let artifact: Artifact;
  beforeAll(async () => {
    writeRecordingOf(played, path('played.dem'));
    artifact = await artifactFrom(path('played.dem'), { povSteamId: played.players[3]!.steamId });
  });

  const plain = (column: Column | undefined) => Array.from(column ?? []);
  // Each artifact has its own table of weapons, and the same weapon may have a different index in
  // each, so names are compared.
  const names = ({ weapons }: Artifact, column: Column | undefined) => plain(column).map((index) => weapons![index]);
  // Sorted, so that the order of weapons within a loadout makes no difference.
  const bags = ({ weapons, loadouts }: Artifact, { loadoutIdx }: TickTable) =>
    plain(loadoutIdx).map((index) => loadouts![index]?.map((weapon) => weapons![weapon]).toSorted());

  test('has its people, rounds and fights', () => {
    expect(artifact).toMatchObject({ version: 24, mapName: truth.mapName, tickrate: 64, players: truth.players });
    // Game times are left out of the comparison. The parser ends the knife round on the tick of
    // its end event, so the expected endTick is replaced below.
    const rounds = truth.rounds.map(({ startGameTime: _start, freezeEndGameTime: _live, ...round }) => round);
    // What follows the knife round is no part of any.
    expect(artifact.rounds).toMatchObject([{ ...rounds[0], endTick: rounds[0]!.endEventTick }, ...rounds.slice(1)]);
    expect(artifact.kills).toEqual(truth.kills);
    expect(artifact.hurts).toEqual(truth.hurts);
    expect(artifact.blinds).toEqual(truth.blinds);
  });

  // Columns are compared whole and in order, so a missing or extra row fails too.
  test.each(['ticks', 'fightTicks'] as const)('has everyone in %s as they were', (name) => {
    const [ours, theirs] = [artifact[name]!, truth[name]!];
    const exact = [
      'tick',
      'playerIdx',
      'x',
      'y',
      'z',
      'health',
      'alive',
      'armor',
      'money',
      'defuser',
      'helmet',
    ] as const;
    // The column's name is passed as the message, to show which one differs.
    for (const column of [...exact, 'scoped', 'duck', 'score', 'mvps', 'equipValue'] as const) {
      expect(plain(ours[column]), column).toEqual(plain(theirs[column]));
    }
    expect(names(artifact, ours.weaponIdx)).toEqual(names(truth, theirs.weaponIdx));
    expect(bags(artifact, ours)).toEqual(bags(truth, theirs));
  });

  test('has every grenade, where it flew and what it did', () => {
    // Of a flight only the first tick and the number of ticks are compared: 10, 12, 14 become 10
    // and 3.
    const flights = ({ grenades }: Artifact) =>
      grenades!.map(({ x: _x, y: _y, z: _z, entityId: _id, launchSpeed: _speed, ticks, ...thrown }) => ({
        ...thrown,
        ticks: [ticks[0], ticks.length],
      }));
    expect(flights(artifact)).toEqual(flights(truth));
    for (const [i, { launchSpeed }] of artifact.grenades!.entries()) {
      // The speed is worked out from steps between recorded positions, so it need only come within
      // 10 units per second.
      expect(Math.abs(launchSpeed! - truth.grenades![i]!.launchSpeed!)).toBeLessThan(10);
    }
    // Smoke is compared by its number of frames, not by what is in them.
    const effects = ({ utility }: Artifact) =>
      utility!.map(({ entityId: _id, smokeVoxels, ...effect }) => ({ ...effect, frames: smokeVoxels?.frames.length }));
    expect(effects(artifact)).toEqual(effects(truth));
  });

  test('has the bomb and the shots', () => {
    const events = ({ bomb }: Artifact) => bomb!.map(({ droppedItemId: _id, ...event }) => event);
    expect(events(artifact)).toEqual(events(truth));
    expect(plain(artifact.shots!.tick)).toEqual(plain(truth.shots!.tick));
    expect(names(artifact, artifact.shots!.weaponIdx)).toEqual(names(truth, truth.shots!.weaponIdx));
  });

  test("keeps the recorded player's own view", () => {
    // The index of the player whose id was passed as povSteamId above.
    expect(artifact.povTicks).toMatchObject({ format: 1, playerIdx: 3 });
  });
});

test('kits that fall with their owners lie there', async () => {
  const { droppedItems } = await artifactFrom(path('match.dem'));
  const kits = droppedItems!.filter(({ className }) => className === 'CItemDefuser');
  const { exploded, heBurst } = written.moments;
  // The list is sorted by dropTick, so the kit that fell first comes first.
  expect(kits.map(({ dropperSteamId }) => dropperSteamId)).toEqual([6, 5].map((i) => written.players[i]!.steamId));
  expect(kits[0]!.dropTick).toBeGreaterThan(heBurst);
  expect(kits[1]!.dropTick).toBe(exploded);
});

test('a demo that was cut off is read to its last whole command, and stays as it is', async () => {
  const whole = readFileSync(path('match.dem'));
  const torn = whole.subarray(0, Math.floor(whole.length * 0.6));
  // Written as read-only, since the repair has to work on a copy.
  writeFileSync(path('torn.dem'), torn, { mode: 0o444 });
  const log = vi.fn();
  const artifactPath = path('torn.demo.json.gz');
  const answer = await parseDemo({ demoPath: path('torn.dem'), artifactPath }, { log });
  // Arrays must match in length too, so exactly one round is left of the three in match.dem.
  expect(answer).toMatchObject({ ok: true, summary: { rounds: [{ round: 1 }] } });
  expect(log).toHaveBeenCalledWith(expect.stringContaining('[demo] torn.dem: DEM_FileInfo pointer'));
  expect(readFileSync(path('torn.dem')).equals(torn)).toBe(true);
});

// The second name is in capitals because the ending is matched without regard to case.
test.each([
  { name: 'packed.dem.gz', pack: gzipSync },
  { name: 'packed.DEM.ZST', pack: zstdCompressSync },
])('$name is unpacked, and stays', async ({ name, pack }) => {
  writeFileSync(path(name), pack(readFileSync(path('match.dem'))));
  expect((await artifactFrom(path(name))).rounds).toHaveLength(3);
  // Only a downloaded .bz2 is deleted after unpacking.
  expect(readdirSync(folder)).toContain(name);
});

test.each([
  {
    name: 'one stream',
    base64: 'QlpoOTFBWSZTWRpVWEIAAAQfgEAAEAAWAkgAJUWMgCAAIo0aG1A8oU0yMTExKERF8ZIHPMkimtV3+LuSKcKEgNKqwhA=',
    content: 'PBDEMS2 and what follows',
  },
  {
    name: 'two streams',
    base64:
      'QlpoOTFBWSZTWbV56OgAAAMeAEAAEAAWAkgAIAAxDAghpo2og3pDxdyRThQkLV56OgBCWmg5MUFZJlNZmNcDuwAAAZGAQAAgIdyAIAAxADAgNMmgGospvL8XckU4UJCY1wO7',
    content: 'PBDEMS2 in two parts',
  },
  {
    name: 'several blocks',
    base64:
      'QlpoMTFBWSZTWe3/01cALRJfgEAAQAAQABYCSAAYKAQgIABgKVQADQpgADP0kCrCQKu++OevfPEgVfSQKsSQKtSQKtEgVfZJAqwkCr8xQVkmU1nTPuObAHgrEYBAABgoBCAgAHBDABSoGnZIFWUgVa3SBV6SBVikCrJIFXFIFWUgVfMUFZJlNZf+foOwA/JhGAQAAYKAQgIABwQwAUqnqZpxSBG0gRlIEdUgRqQIz6kCNUgRkkCNpAjwu5IpwoSDcysSmA==',
    content: `PBDEMS2\0${'tick by tick '.repeat(20_000)}`,
  },
])('a download packed in $name gives way to its demo', async ({ base64, content }) => {
  const packed = path('download.dem.bz2');
  // A demo left by the case before would count as already unpacked, and the packed file would not
  // be read.
  rmSync(path('download.dem'), { force: true });
  // The first 30 bytes alone make a download that broke off.
  writeFileSync(packed, Buffer.from(base64, 'base64').subarray(0, 30));
  await expect(unpackDownload(packed)).rejects.toThrow('The compressed demo ends too early');
  // The failure must not keep a second try with the whole file from working.
  writeFileSync(packed, Buffer.from(base64, 'base64'));
  expect(await unpackDownload(packed)).toBe(path('download.dem'));
  expect(readFileSync(path('download.dem'), 'utf8')).toBe(content);
  // Neither the packed file nor a .part file remains.
  expect(readdirSync(folder).filter((file) => file.startsWith('download'))).toEqual(['download.dem']);
});

test.each([
  { name: 'nothing.dem', content: '', error: 'file is too small to be a demo' },
  { name: 'text.dem', content: 'This is no demo at all.', error: 'not a source2 demo' },
  {
    name: 'header.dem',
    content: `PBDEMS2\0${'\xff'.repeat(40)}`,
    error: 'command framing is unreadable, so this is damage rather than a missing tail',
  },
  { name: 'broken.dem.gz', content: 'no gzip', error: 'incorrect header check' },
  { name: 'gone.dem.bz2', error: `demo file missing: ${path('gone.dem.bz2')}` },
])('$name fails: $error', async ({ name, content, error }) => {
  // The case without content tests a file that isn't there, so nothing is written for it. In
  // latin1 each \xff stays one byte, where UTF-8 would make two of it.
  if (content !== undefined) writeFileSync(path(name), content, 'latin1');
  const answer = await parseDemo({ demoPath: path(name), artifactPath: path('none.demo.json.gz') });
  expect(answer).toMatchObject({ ok: false, error });
  // A failed parse leaves neither an artifact nor a temporary file beside it.
  expect(readdirSync(folder).filter((file) => file.startsWith('none'))).toEqual([]);
});

test.each([
  { name: 'fails', script: `console.error('No luck.'); process.exit(3);`, answer: { error: 'No luck.' } },
  {
    name: 'is stopped',
    script: `process.kill(process.pid, 'SIGKILL');`,
    answer: { error: 'The replay-entity extractor ended early (code SIGKILL)', transient: true },
  },
  {
    name: 'writes something else',
    script: `import { writeFileSync } from 'node:fs';
      writeFileSync(process.argv.at(-1).slice('--out='.length), '{"format":1,"doors":{}}');`,
    answer: { error: 'replay entity extractor door result must be an array' },
  },
])('another extractor that $name is told of', async ({ script, answer }) => {
  writeFileSync(path('extractor.mjs'), script);
  // Puts the script in the extractor's place for this parse. One script takes the output path from
  // its last argument, which has the form --out=path.
  vi.stubEnv('TOLVANEX_DEMO_ENTITIES_PATH', path('extractor.mjs'));
  const told = await parseDemo({ demoPath: path('match.dem'), artifactPath: path('none.demo.json.gz') });
  vi.unstubAllEnvs();
  // The whole answer is compared, so transient may be there only in the case where the extractor
  // was killed by a signal.
  expect(told).toEqual({ ok: false, notes: [], ...answer });
});

test('a cancelled parse ends its programs and clears up', async () => {
  // Folders that were there already are left out below, so that only those of this parse matter.
  const before = workFolders();
  const controller = new AbortController();
  const parsing = parseDemo(
    { demoPath: path('match.dem'), artifactPath: path('cancelled.demo.json.gz') },
    { signal: controller.signal },
  );
  // The parse has to be under way before the abort, or there would be nothing to clear up.
  await vi.waitFor(() => expect(workFolders().length).toBeGreaterThan(before.length));
  // As if it had begun to write.
  writeFileSync(path('cancelled.demo.json.gz.tmp'), 'half');
  controller.abort();
  // Cancelling gives an answer, not a rejection. Once it is there, the work folder and the
  // temporary file must be gone.
  expect(await parsing).toEqual({ ok: false, error: 'parse cancelled' });
  expect(workFolders().filter((name) => !before.includes(name))).toEqual([]);
  expect(readdirSync(folder).filter((file) => file.startsWith('cancelled'))).toEqual([]);
});

// Real recordings are not part of the repository.
const realFolder = process.env.TOLVANEX_TEST_DEMOS;
/**
 * Without the variable the list is empty, and no tests are made from it.
 */
const real = realFolder ? globSync(join(realFolder, '*.dem')) : [];
type LibraryRow = Record<'tick' | 'X' | 'Y' | 'Z' | 'yaw' | 'pitch' | 'health', number> & { steamid: string };

function readByLibrary(demoPath: string): LibraryRow[] | undefined {
  try {
    return secondReader?.parseTicks(demoPath, ['X', 'Y', 'Z', 'yaw', 'pitch', 'health']) as LibraryRow[] | undefined;
  } catch {
    // It does not know every build of the game.
    return undefined;
  }
}

describe.each(real.map((demoPath) => [basename(demoPath), demoPath]))('%s', (name, demoPath) => {
  // Read while the tests are being collected, before the first of them runs.
  const theirs = readByLibrary(demoPath);

  test('becomes an artifact', async () => {
    const answer = await parseDemo({ demoPath, artifactPath: path(`${name}.json.gz`) });
    expect(answer).toMatchObject({ ok: true, summary: { players: { length: 10 } } });
    const { players, ticks } = readArtifact(path(`${name}.json.gz`))!.artifact;
    expect(ticks.tick.length).toBeGreaterThan(100);
    // Without rows from the second reader the test ends here, having shown only that the demo
    // parses.
    if (!theirs) return;
    // Keyed by tick and player, so the two readers need not list their rows in the same order.
    const known = new Map(theirs.map((row) => [`${row.tick} ${row.steamid}`, row]));
    let compared = 0;
    for (let row = 0; row < ticks.tick.length; row++) {
      const their = known.get(`${ticks.tick[row]} ${players[ticks.playerIdx[row]!]!.steamId}`);
      // Rows that the second reader lacks are passed over; the count at the end makes sure that
      // more than 10 were really compared.
      if (!their) continue;
      compared++;
      const { X, Y, Z, yaw, pitch, health } = their;
      const { x, y, z } = ticks;
      // A coordinate rounded to tenths is off by at most 0.05, and the limit leaves a little room
      // for floating point. The angles below get a limit ten times as strict.
      for (const [our, value] of [
        [x, X],
        [y, Y],
        [z, Z],
      ] as const)
        expect(Math.abs(our[row]! - value)).toBeLessThan(0.0501);
      for (const [our, value] of [
        [ticks.yaw, yaw],
        [ticks.pitch!, pitch],
      ] as const) {
        expect(Math.abs(our[row]! - value)).toBeLessThan(0.00501);
      }
      expect(ticks.health[row]).toBe(health);
    }
    expect(compared).toBeGreaterThan(10);
  });
});

/*
 * Plays matches in memory and checks them in two ways: that the play itself is plausible, and that
 * every output made from it agrees with the played tracks and actions. The matches are played
 * while the tests are being collected, and the tests in a block read the same result, so none of
 * them may change it. Recording and video tests write to one temporary folder and read their files
 * back. The two helpers at the end decode flat tables and mesh bytes on their own, without the
 * code that steers the players.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, describe, expect, test } from 'vitest';
import { extractMatch } from '../../../native/tolvanex-demo-entities/extract-match.ts';
import { nearestWalkableSlot } from '../../../src/shared/maps/nav-grid.ts';
import type { Vector } from '../../../src/shared/records/basics.ts';
import { seriesPositionAt, splitPlayerSeries } from '../../../src/shared/replay/player-series.ts';
import { sideFromStart } from '../../../src/shared/replay/sides.ts';
import { encodeGroundMesh } from '../maps/ground-mesh.ts';
import { runFfmpeg } from '../recording.ts';
import { clutchesOf, deathsOf, writeAccount } from './account.ts';
import { isGun } from './arms.ts';
import { playMatch } from './play-match.ts';
import type { MatchAction } from './played-match.ts';
import { sideOfPlayer } from './sides-played.ts';
import { artifactOf } from './to-artifact.ts';
import { postsOf } from './to-posts.ts';
import { writeRecordingOf } from './to-recording.ts';
import { sidecarOf } from './to-sidecar.ts';
import { readBurnedTick, writeVideo } from './to-video.ts';

/**
 * Made once when the module loads and removed after the last test, with whatever the recording and
 * video tests left in it.
 */
const folder = mkdtempSync(join(tmpdir(), 'tolvanex-match-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/**
 * Posts and sidecar get the same start, so that their times can agree. Months count from zero in
 * Date.UTC.
 */
const clock = { startMs: Date.UTC(2026, 0, 5, 18) };

/**
 * Played at the top level because describe.each needs its table before any test runs.
 */
const whole = playMatch();

test('a whole match has all that a match can have', () => {
  const kinds = new Set<MatchAction['kind']>(whole.actions.map(({ kind }) => kind));
  // Actions that are no throw add false to the set, which does no harm: only the presence of
  // grenade names is checked.
  const thrown = new Set(whole.actions.map((action) => action.kind === 'throw' && action.grenade));
  for (const kind of ['blind', 'door', 'pickUp', 'planted', 'defused', 'exploded', 'switchSides'] as const) {
    expect(kinds).toContain(kind);
  }
  for (const grenade of ['smokegrenade', 'flashbang', 'hegrenade', 'molotov', 'incgrenade']) {
    expect(thrown).toContain(grenade);
  }
  expect(deathsOf(whole).filter(({ trades }) => trades).length).toBeGreaterThan(10);
  // Two different values of won mean that at least one clutch was won and at least one lost.
  expect(new Set(clutchesOf(whole).map(({ won }) => won)).size).toBe(2);
  expect(whole.rounds[0]).toMatchObject({ round: 0 });
  // A match is won with 13 rounds, and the knife round is an entry too, so even a 13 to 0 match
  // has 14 entries.
  expect(whole.rounds.length).toBeGreaterThan(13);
  expect(writeAccount(whole)).toContain('Knife round');
});

// The second match ends after round 7, before any change at half-time, so there the side test
// covers the first half alone.
describe.each([
  { name: 'a whole match on one floor', played: whole },
  { name: 'a few rounds on two floors', played: playMatch({ map: 'de_nuke', rounds: 7 }) },
])('$name', ({ played }) => {
  const deaths = deathsOf(played);

  test('nobody leaves the ground of the map', () => {
    // Gathers each offender instead of failing at the first, so that a failure lists player and
    // tick.
    const lost: string[] = [];
    for (const [player, { x, y, z, health }] of played.tracks.entries()) {
      for (let tick = 0; tick < played.ticks; tick += 16) {
        const isOnGround = nearestWalkableSlot(played.map.grid, x[tick]!, y[tick]!, z[tick]!, 1) >= 0;
        // The dead are passed over: their tracks go on, but with health 0.
        if (health[tick]! > 0 && !isOnGround) lost.push(`${player} at ${tick}`);
      }
    }
    expect(lost).toEqual([]);
  });

  test('nobody is shot through a wall', () => {
    // Tests against the encoded triangles rather than asking the arena by which the players see,
    // so an error in the arena can't hide itself.
    const isFree = wallTest(encodeGroundMesh(played.map.ground));
    const throughWalls = deaths.filter(({ attacker, victim, weapon, tick }) => {
      if (attacker === null || !isGun(weapon)) return false;
      // In the tick of the shot one may have moved already, the other not.
      const places = (player: number, heights: number[]) =>
        [tick - 1, tick].flatMap((when) => {
          const { x, y, z } = played.tracks[player]!;
          return heights.map((height) => ({ x: x[when]!, y: y[when]!, z: z[when]! + height }));
        });
      // Two ticks and five heights give ten points on the victim, against six for the attacker's
      // eyes. One free line among those 60 pairs is enough to clear the shot.
      const bodies = places(victim, [10, 25, 40, 50, 62]);
      return !places(attacker, [46, 55, 64]).some((eyes) => bodies.some((body) => isFree(eyes, body)));
    });
    expect(throughWalls).toEqual([]);
  });

  test('teams change sides as the app expects', () => {
    // Leaves out the knife round, since sides may still change after it and startingSide is the
    // side of round 1.
    for (const { round } of played.rounds.slice(1)) {
      expect(sideOfPlayer(played, 0, round)).toBe(sideFromStart(played.players[0]!.startingSide, round, 12));
    }
  });

  test('posts and sidecar tell what the player did', () => {
    // The posts don't count knife round kills, the sidecar does. Hence round 0 is left out here
    // and added again for the events below.
    const kills = deaths.filter(({ attacker, isKill, round }) => isKill && attacker === 0 && round > 0).length;
    // A post can be about another player, so the last one that is about the first player is
    // sought.
    const last = postsOf(played, clock).findLast(
      ({ payload }) => payload.player.steamid === played.players[0]!.steamId,
    )!;
    expect(last.payload.player.match_stats?.kills).toBe(kills);
    const { events, metadata } = sidecarOf(played, clock);
    const knife = deaths.filter(({ attacker, isKill, round }) => isKill && attacker === 0 && round === 0).length;
    expect(events.filter(({ type }) => type === 'kill')).toHaveLength(kills + knife);
    expect(events.at(-1)).toMatchObject({ type: 'roundEnd', ctScore: metadata!.ctScore, tScore: metadata!.tScore });
    // The match stops as soon as a side has more than 12 wins.
    expect(Math.max(metadata!.ctScore, metadata!.tScore)).toBeLessThanOrEqual(13);
    expect(last.payload.map).toMatchObject({
      team_ct: { score: metadata!.ctScore },
      team_t: { score: metadata!.tScore },
    });
  });
});

test('people pick up only what lies there', () => {
  const lying = new Set<number>();
  const { actions } = playMatch({ rounds: 12, quick: true });
  for (const action of actions) {
    // A drop puts the id in, a pick-up takes it out. delete returns false for an id that isn't
    // there, so taking the same drop twice fails as well.
    if (action.kind === 'drop') lying.add(action.item.id);
    else if (action.kind === 'pickUp') expect(lying.delete(action.item.id), `item ${action.item.id}`).toBe(true);
  }
});

describe('three rounds', () => {
  // Shared by the four tests of this block, and replayed from the same seed in the first of them.
  const played = playMatch({ rounds: 3 });

  test('the same seed plays the same match', () => {
    expect(writeAccount(playMatch({ rounds: 3 }))).toBe(writeAccount(played));
    expect(writeAccount(playMatch({ rounds: 3, seed: 8 }))).not.toBe(writeAccount(played));
  });

  test('the recording tells what the artifact says', () => {
    const path = join(folder, 'match.dem');
    writeRecordingOf(played, path);
    const extract = extractMatch(path, { tickStep: 8 });
    const artifact = artifactOf(played);
    // Extracted rows know no round, so it is taken off the artifact's rows before they are
    // compared.
    const without = <Row extends { round?: number }>(rows: readonly Row[] | undefined) =>
      rows?.map(({ round: _round, ...row }) => row);
    expect(extract.hurts).toEqual(without(artifact.hurts));
    expect(extract.kills).toMatchObject(without(artifact.kills)!);
    expect(extract.blinds).toEqual(without(artifact.blinds));
    const bomb = without(artifact.bomb)!.map(({ droppedItemId: _id, ...event }) => event);
    expect(extract.bomb).toMatchObject(bomb);
    expect(extract.smokes.map(({ trace }) => trace.endTick)).toEqual(
      artifact.utility!.filter(({ kind }) => kind === 'smoke').map(({ endTick }) => endTick),
    );
    // Rows from before the first round are cut off. The extract holds tenths as whole numbers, so
    // an x of 12.34 is compared as 123.
    expect(positionsIn(extract.ticks, played.rounds[0]!.startTick)).toEqual(
      [...artifact.ticks.x].map((x) => Math.round(x * 10)),
    );
  });

  test('a round can be sampled at any tick', () => {
    const { players, ticks } = artifactOf(played, { clouds: false });
    const series = splitPlayerSeries({ players, ticks });
    expect(series).toHaveLength(10);
    const { freezeEndTick } = played.rounds[1]!;
    // Steps of 37 leave a remainder of 5 when divided by 8, so the samples fall on every offset
    // within a step of eight ticks, not just on the stored ones.
    for (let tick = freezeEndTick; tick < freezeEndTick + 640; tick += 37) {
      for (const [i, each] of series.entries()) {
        const { x, y } = played.tracks[i]!;
        const at = seriesPositionAt(each, tick)!;
        // Positions between two stored ticks are estimates, so a few units of error are allowed.
        expect(Math.hypot(at.x - x[tick]!, at.y - y[tick]!)).toBeLessThan(6);
      }
    }
  });

  test('each frame of the video shows its tick', async () => {
    const path = join(folder, 'match.mkv');
    // 400 ticks at 64 a second last 6.25 seconds, which is 187.5 frames at 30 a second. That is
    // why at least 187 are expected below.
    await writeVideo(played, path, { fromTick: 3000, toTick: 3400, width: 320, height: 180 });
    const frames = await runFfmpeg(['-i', path, '-f', 'rawvideo', '-pix_fmt', 'rgba', '-']);
    // Raw RGBA frames follow each other without headers, four bytes a pixel, so frame i starts at
    // i times this size.
    const size = 320 * 180 * 4;
    const shown = Array.from({ length: frames.length / size }, (_, i) =>
      readBurnedTick({ width: 320, height: 180, data: frames.subarray(i * size, (i + 1) * size) }),
    );
    expect(shown.length).toBeGreaterThanOrEqual(187);
    // Frame 1 falls on 3002.13 and must show 3002, frame 15 must show 3032.
    expect(shown).toEqual(shown.map((_, i) => 3000 + Math.floor((i / 30) * 64 + 0.001)));
  });
});

/**
 * Rows lie one after another in a flat array. With 4 columns, row 2 starts at 8. The first column
 * is read as the tick, the x column is found by its name.
 */
function positionsIn({ columns, rows, count }: ReturnType<typeof extractMatch>['ticks'], fromTick: number) {
  const x = columns.findIndex(({ name }) => name === 'x');
  const starts = Array.from({ length: count }, (_, row) => row * columns.length);
  return starts.filter((start) => rows[start]! >= fromTick).map((start) => rows[start + x]!);
}

/** Whether nothing stands between two points, told by the map's triangles alone. */
function wallTest(file: Uint8Array) {
  // Reads a header of 12 bytes with the vertex count at byte 4, then three floats for each vertex,
  // then the indices to the end. With 100 vertices the indices start at byte 1212. The view must
  // begin at the start of its buffer, because offsets are counted from there.
  const view = new DataView(file.buffer);
  const vertexCount = view.getUint32(4, true);
  const points = new Float32Array(file.buffer.slice(12, 12 + 12 * vertexCount));
  const indices = new Uint32Array(file.buffer.slice(12 + 12 * vertexCount));
  return (from: Vector, to: Vector) => {
    // Not scaled to length 1, so that t below runs from 0 at one point to 1 at the other.
    const ray = [to.x - from.x, to.y - from.y, to.z - from.z] as const;
    for (let i = 0; i < indices.length; i += 3) {
      // Three indices make a triangle, and each index stands for three floats in points.
      const corner = (n: number) =>
        [0, 1, 2].map((axis) => points[indices[i + n]! * 3 + axis]!) as [number, number, number];
      const [a, b, c] = [corner(0), corner(1), corner(2)];
      const [edge1, edge2] = [subtract(b, a), subtract(c, a)];
      const across = cross(ray, edge2);
      const determinant = dot(edge1, across);
      // The ray runs along the triangle's plane, or the triangle has no area. Dividing would give
      // useless numbers.
      if (Math.abs(determinant) < 1e-9) continue;
      const start = subtract([from.x, from.y, from.z], a);
      const u = dot(start, across) / determinant;
      const side = cross(start, edge1);
      const v = dot(ray, side) / determinant;
      const t = dot(edge2, side) / determinant;
      // This is the Möller–Trumbore test: u and v say whether the hit lies inside the triangle, t
      // where on the line. A triangle blocks from both faces, but not when it merely touches an
      // end point.
      if (u >= 0 && v >= 0 && u + v <= 1 && t > 0 && t < 1) return false;
    }
    return true;
  };
}

type Triple = readonly [number, number, number];
const subtract = (a: Triple, b: Triple): Triple => [a[0] - b[0], a[1] - b[1], a[2] - b[2]];
const cross = (a: Triple, b: Triple): Triple => [
  a[1] * b[2] - a[2] * b[1],
  a[2] * b[0] - a[0] * b[2],
  a[0] * b[1] - a[1] * b[0],
];
const dot = (a: Triple, b: Triple) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2];

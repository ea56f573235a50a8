/*
 * Checks how a match is cut into rounds, how the recorded player's view is packed and merged into
 * a match, and how teams are told by their equipment. Most expected numbers follow from the small
 * match that artifact() builds, in which tick t has the rows 2t and 2t + 1. These functions are
 * called directly; only the last group writes files and asks through ArtifactReader, which is
 * stopped before its folder is deleted.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { afterAll, describe, expect, test, vi } from 'vitest';
import type { Artifact, Door, PovTicks, PovTicksDocument, Prop } from '../../../../shared/records/artifact.ts';
import { ArtifactReader } from './artifact-reader.ts';
import { mergePovTicks, replayIdentity } from './merge-pov-ticks.ts';
import { decodePovTicks, encodePovTicks, povColumnNames } from './pov-ticks.ts';
import { roundEquipment } from './round-equipment.ts';
import { sliceRound, sliceRounds } from './slice-rounds.ts';

const zero = { x: 0, y: 0, z: 0 };
/**
 * Without a second argument removedTicks is left out altogether, as for a door that was never
 * broken.
 */
const door = (ticks: number[], removedTicks?: number[]): Door => ({
  key: 'door',
  closedPosition: zero,
  closedAngles: zero,
  mins: zero,
  maxs: zero,
  samples: ticks.map((tick) => ({ tick, state: 0, locked: false, position: zero, angles: zero })),
  ...(removedTicks && { removedTicks }),
});
const prop = (createdTicks: number[], removedTicks: number[]): Prop => ({
  key: 'window',
  className: 'func_breakable',
  position: zero,
  createdTicks,
  removedTicks,
});

/** Two rounds of 10 ticks from tick 10 on, and a row of both players at every tick from 0 on. */
function artifact(more: Partial<Artifact> = {}): Artifact {
  // Gives 0, 0, 1, 1 and so on up to 29, 29, which makes 60 rows. Round 1 covers ticks 10 to 19
  // and round 2 ticks 20 to 29, each going live 2 ticks after its start.
  const ticks = Array.from({ length: 30 }, (_, tick) => [tick, tick]).flat();
  const column = (value: (row: number) => number) => ticks.map((_, row) => value(row));
  return {
    version: 24,
    mapName: 'de_mirage',
    players: ['1', '2'].map((steamId) => ({ steamId, name: steamId, teamNum: 2 })),
    rounds: [1, 2].map((round) => ({
      round,
      startTick: round * 10,
      freezeEndTick: round * 10 + 2,
      endTick: round * 10 + 9,
    })),
    ticks: {
      tick: ticks,
      playerIdx: column((row) => row % 2),
      x: column((row) => row / 10),
      y: column((row) => -row * 1000),
      z: column(() => 0),
      yaw: column(() => 0),
      health: column(() => 100),
      alive: column(() => 1),
    },
    ...more,
  };
}

describe('a round', () => {
  test.each([
    { round: 1, preRoll: 0, from: 10, to: 19 },
    { round: 2, preRoll: 5, from: 15, to: 29 },
    { round: 2, preRoll: 99, from: 0, to: 29 },
  ])('$round begins $preRoll ticks earlier, at $from', ({ round, preRoll, from, to }) => {
    // A pre-roll may reach into the round before, and one that goes past the first recorded tick
    // stops there: 20 - 99 gives tick 0. Round 2 with 5 ticks more runs from 15 to 29, which is 15
    // ticks and 30 rows.
    const { ticks } = sliceRound(artifact(), round, preRoll)!;
    expect([ticks.tick[0], Array.from(ticks.tick).at(-1), ticks.x.length]).toEqual([from, to, (to - from + 1) * 2]);
    // x is the row number divided by 10, so it tells which row the slice begins with: tick 15 is
    // row 30, and x is 3.
    expect(ticks.x[0]).toBe((from * 2) / 10);
    expect(ticks).not.toHaveProperty('pitch');
  });

  test('that was never played is null', () => expect(sliceRound(artifact(), 3)).toBeNull());

  test.each([
    { name: 'one that never moved', door: door([1]), samples: [1] },
    { name: 'one that moved before and in it', door: door([1, 5, 12, 20]), samples: [5, 12] },
    { name: 'one that moved as it began', door: door([1, 10, 12]), samples: [10, 12] },
    { name: 'one that came later', door: door([12, 30]), samples: [12] },
    { name: 'one that was broken', door: door([1, 5], [3, 7, 15, 25]), samples: [5], removed: [7, 15] },
  ])('tells of a door: $name', ({ door: whole, samples, removed }) => {
    // Beside the samples within the round, the newest one before it is kept, for it tells how the
    // door stood at the start. Of 1, 5, 12 and 20, round 1 keeps 5 and 12. A sample on the start
    // tick itself makes the earlier one needless. Removals follow the same rule: 3, 7, 15 and 25
    // become 7 and 15.
    const [sliced] = sliceRound(artifact({ doors: [whole] }), 1)!.doors!;
    expect(sliced!.samples.map(({ tick }) => tick)).toEqual(samples);
    expect(sliced!.removedTicks).toEqual(removed);
  });

  test.each([
    { name: 'whole since before', prop: prop([1, 8], [4]), kept: [[8], []] },
    { name: 'broken before', prop: prop([1], [4]), kept: [[], [4]] },
    { name: 'broken in it and whole again in the next', prop: prop([1, 20], [15]), kept: [[1], [15]] },
  ])('tells of a prop: $name', ({ prop: whole, kept }) => {
    // Here the newest change before the round is sought in both lists together. A window made at
    // 1, broken at 4 and made again at 8 keeps only the 8, so its removal at 4 can't be taken for
    // its state.
    const [sliced] = sliceRound(artifact({ props: [whole] }), 1)!.props!;
    expect([sliced!.createdTicks, sliced!.removedTicks]).toEqual(kept);
  });

  test('keeps its own events, and what was never recorded stays missing', () => {
    const blind = { tick: 1, attackerSteamId: null, victimSteamId: '1', duration: 1 };
    const match = artifact({ blinds: [1, 2].map((round) => ({ ...blind, round })), hurts: [], doors: [] });
    const slice = sliceRound(match, 2)!;
    expect(slice.blinds).toEqual([{ ...blind, round: 2 }]);
    // An empty list says that nothing happened, a missing one that it was never recorded, and a
    // slice must not turn one into the other.
    expect(slice.hurts).toEqual([]);
    expect(slice).not.toHaveProperty('kills');
    // The answer keeps the order of the rounds asked for and leaves out 7, which the match doesn't
    // have.
    const lean = sliceRounds(match, [2, 7, 1], { lean: true });
    expect([...lean.keys()]).toEqual([2, 1]);
    expect(lean.get(2)).not.toHaveProperty('hurts');
    expect(lean.get(2)).not.toHaveProperty('doors');
  });
});

describe("the recorded player's view", () => {
  const view = (tick: number[], columns: Partial<PovTicks> = {}): PovTicks => ({
    playerIdx: 1,
    tick,
    ...Object.fromEntries(povColumnNames.map((name) => [name, tick.map(() => 0)])),
    ...columns,
  });

  test('is stored as runs and differences, and comes back as it was', () => {
    const before = view([5, 6, 7, 10], {
      yaw: [179.99, -179.99, 0, -90],
      x: [0.1, 0.3, -1234.5, 0],
      money: [1, 1, 0, 9],
    });
    const encoded = encodePovTicks(before);
    // Ticks are stored as pairs of start and count: 5, 6, 7 is a run of 3 from 5, and 10 a run of
    // 1.
    expect(encoded.runs).toEqual([5, 3, 10, 1]);
    // Yaw is kept in hundredths of a degree, as differences that take the short way round. From
    // 17999 to -17999 is -35998, and a full turn of 36000 added to it leaves 2.
    expect(encoded.yaw).toEqual([17999, 2, 17999, -9000]);
    expect(encoded.money).toEqual([1, 0, -1, 9]);
    // The trip through JSON shows that the packed form survives being written as text, which a
    // typed array would not.
    const after = decodePovTicks(JSON.parse(JSON.stringify(encoded)) as typeof encoded);
    for (const name of ['tick', ...povColumnNames] as const) expect(Array.from(after[name]!)).toEqual(before[name]);
  });

  test.each([
    { povTicks: view([1, 2], { z: [1] }), error: 'povTicks column z has 1 rows, expected 2' },
    { povTicks: view([1.5]), error: 'povTicks tick 1.5 is not an integer' },
    { povTicks: view([4, 4]), error: 'povTicks ticks must ascend strictly (4 then 4)' },
    { povTicks: view([4, 5], { duck: [1, Number.NaN] }), error: 'povTicks duck[1] is not finite' },
  ])('is refused: $error', ({ povTicks, error }) => expect(() => encodePovTicks(povTicks)).toThrow(error));

  test.each([
    { change: { format: 2 as 1 }, error: 'povTicks format 2 is not supported' },
    { change: { runs: [1] }, error: 'povTicks runs must come in [start, count] pairs' },
    { change: { x: undefined }, error: 'povTicks column x has 0 rows, expected 2' },
  ])('cannot be read: $error', ({ change, error }) => {
    // Each change is laid over a sound encoding of two ticks, so that it alone can be the reason
    // for the error.
    expect(() => decodePovTicks({ ...encodePovTicks(view([1, 2])), ...change })).toThrow(error);
  });
});

describe("a player's view from another PC", () => {
  const zeros = Object.fromEntries(povColumnNames.map((name) => [name, [0, 0, 0]]));
  // Both indexes belong to the other PC: the player is 7 there, and weapons count in the
  // document's own list, where 2 is past the end.
  const view: PovTicks = { playerIdx: 7, tick: [3, 4, 5], ...zeros, weaponIdx: [1, 0, 2] };
  const document: PovTicksDocument = {
    format: 1,
    povSteamId: '2',
    weapons: ['AWP', 'AK-47'],
    povTicks: encodePovTicks(view),
  };
  const match = artifact({ weapons: ['C4', 'AK-47'] });

  test("names weapons by the artifact's own list", () => {
    const merged = mergePovTicks(match, document, '2')!;
    expect(merged).toMatchObject({
      weapons: ['C4', 'AK-47', 'AWP'],
      povTicksChecked: true,
      povTicks: { playerIdx: 1 },
    });
    // AK-47 is already number 1 in the match, AWP is added to its list as number 2, and the index
    // without a name becomes -1.
    expect(Array.from(decodePovTicks(merged.povTicks!).weaponIdx!)).toEqual([1, 2, -1]);
    // Adding a view must leave the identity as it was, or the merged artifact would pass for
    // another replay.
    expect(replayIdentity(merged)).toBe(replayIdentity(match));
  });

  test.each<{ name: string; change?: object; povSteamId?: string }>([
    { name: 'another player', povSteamId: '1' },
    { name: 'a player who was not there', povSteamId: '3', change: { povSteamId: '3' } },
    { name: 'a weapon with too long a name', change: { weapons: ['x'.repeat(97)] } },
    { name: 'half a run', change: { povTicks: { ...document.povTicks, runs: [3] } } },
    { name: 'a negative run', change: { povTicks: { ...document.povTicks, runs: [3, -3] } } },
    { name: 'a short column', change: { povTicks: { ...document.povTicks, duck: [0] } } },
    { name: 'another format', change: { format: 2 } },
  ])('of $name is refused', ({ change, povSteamId = '2' }) => {
    // Refusal is a null and not an error, even where decoding the same columns would throw. For
    // the player who was not there both ids are 3, so that only the match's own list of players
    // can rule him out.
    expect(mergePovTicks(match, { ...document, ...change }, povSteamId)).toBeNull();
  });
});

test('teams are told by what they hold as the round goes live', () => {
  const match = artifact();
  // The value holds its tick and player: round 1 goes live at tick 12, where the players have 120
  // and 121. As the first player is put in team 3 and the second in team 2, team 2 comes out with
  // 121.
  const equipValue = Array.from(match.ticks.tick, (tick, row) => tick * 10 + (row % 2));
  const players = match.players.map((player, i) => ({ ...player, teamNum: 3 - i }));
  const told = roundEquipment({ ...match, players, ticks: { ...match.ticks, equipValue } }, (...buy) => buy.join());
  expect([...told]).toEqual([
    [
      1,
      [
        { teamNum: 2, value: 121, cls: '1,121,1' },
        { teamNum: 3, value: 120, cls: '1,120,1' },
      ],
    ],
    [
      2,
      [
        { teamNum: 2, value: 221, cls: '2,221,1' },
        { teamNum: 3, value: 220, cls: '2,220,1' },
      ],
    ],
  ]);
  // Without the equipValue column there is nothing to tell the teams by, so no round gets an
  // entry.
  expect(roundEquipment(match, () => '').size).toBe(0);
});

describe('the reader', () => {
  const folder = mkdtempSync(join(tmpdir(), 'tolvanex-artifact-'));
  const warn = vi.fn();
  const reader = new ArtifactReader({ warn });
  afterAll(() => {
    reader.stop();
    rmSync(folder, { recursive: true });
  });

  test('answers from the file as it is now, and null without one', async () => {
    const path = join(folder, 'match.demo.json.gz');
    expect(await reader.query(path, 'matchInfo')).toBeNull();
    writeFileSync(path, gzipSync(JSON.stringify(artifact())));
    const [slice] = (await reader.query(path, 'rounds', { rounds: [2] }))!;
    expect(slice).toMatchObject({ artifactVersion: 24, round: { round: 2 }, players: artifact().players });
    // Round 2 begins at tick 20, so its 10 ticks are the rows 40 to 59.
    expect(Array.from(slice!.ticks.x)).toEqual(Array.from(artifact().ticks.x).slice(40, 60));
    // The same path now holds another match, so an answer from the worker's memory would still
    // name the old map. Version 3 without povTicks also makes predatesPovTicks true.
    writeFileSync(path, gzipSync(JSON.stringify(artifact({ mapName: 'de_nuke', version: 3 }))));
    expect(await reader.query(path, 'matchInfo')).toMatchObject({ mapName: 'de_nuke', predatesPovTicks: true });
    const merge = { ticksPath: join(folder, 'none'), povSteamId: '1', outPath: join(folder, 'merged') };
    // False comes from the query itself, which found no ticks to merge; null would mean that the
    // artifact is missing or damaged.
    expect(await reader.query(path, 'writeArtifactWithPovTicks', merge)).toBe(false);
    writeFileSync(path, 'half a file');
    expect(await reader.query(path, 'matchInfo')).toBeNull();
    // A damaged file gives null just like a missing one, and only the warning tells them apart.
    expect(warn).toHaveBeenCalledWith(expect.stringContaining(path));
  });
});

/*
 * Runs the extractor over a made-up two-round match and compares the result with the moments and
 * players that the writer of the match reports. `beforeAll` fills `match` and `extract` once, and
 * the tests below only read them. What they see has been through `extractMatch`, `growSmoke`,
 * `writeExtract` and `JSON.parse`, so rounding and the turn from rows to columns are covered too.
 * Tests that need another recording write it into the same temporary folder, which is removed at
 * the end.
 */
import { mkdtempSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { writeTwoRoundMatch, type TwoRoundMatch } from '../../test/pretend/demo-writer/two-round-match.ts';
import { extractMatch, type ExtractOptions } from './extract-match.ts';
import { growSmoke } from './grow-smoke.ts';
import type { MatchExtract, PlayerRowBlock } from './match-extract.ts';
import { writeExtract } from './write-extract.ts';

const folder = mkdtempSync(join(tmpdir(), 'tolvanex-extract-'));
const demoPath = join(folder, 'match.dem');
/**
 * This is player 2 of the match: the rows in `povTicks` carry roster index 1.
 */
const pov = '76561198000000002';
let match: TwoRoundMatch;
let extract: MatchExtract;

/**
 * Takes the whole way from recording to parsed file. Clouds are passed in the order of
 * `raw.smokes`, one for each. `out.json` is overwritten by the next call, which does no harm
 * because it is parsed before this one returns.
 */
function extractTo(path: string, options: Partial<ExtractOptions> = {}): MatchExtract {
  const raw = extractMatch(path, { tickStep: 8, povSteamId: pov, ...options });
  const out = join(folder, 'out.json');
  writeExtract(
    out,
    raw,
    raw.smokes.map(({ journal }) => growSmoke(journal)),
  );
  return JSON.parse(readFileSync(out, 'utf8')) as MatchExtract;
}

/**
 * Players are counted from 1 in these tests and from 0 in the roster, so player 7 is `players[6]`.
 */
const idOf = (player: number) => match.players[player - 1]!.steamId;
/** The last row of a player at or before a tick. */
function rowAt(rows: PlayerRowBlock, player: number, tick: number): Record<string, number> {
  // Searching from the end finds the latest row only because rows are sorted by tick. With no such
  // row the index is −1 and each value comes out undefined, so a comparison with a number fails.
  const at = rows.tick.findLastIndex((rowTick, i) => rowTick <= tick && rows.roster[i] === player - 1);
  return Object.fromEntries(Object.entries(rows).map(([name, column]) => [name, column[at]!]));
}

beforeAll(() => {
  // The recording has to be on disk before it can be extracted, and `match` has to be set before a
  // test calls `idOf`.
  match = writeTwoRoundMatch(demoPath);
  extract = extractTo(demoPath);
});
afterAll(() => rmSync(folder, { recursive: true }));

test('names the match and its people', () => {
  expect(extract).toMatchObject({ mapName: 'de_mirage', tickrate: 64, lastTick: match.lastTick, gaps: [] });
  // Nine people come first, players 1 to 5 on team 2 and 6 to 9 on team 3. The tenth, at index 9,
  // is a bot and has `BOT-9` in place of a Steam ID.
  expect(extract.players.map(({ steamId, teamNum, isBot }) => [steamId, teamNum, isBot])).toEqual([
    ...Array.from({ length: 9 }, (_, i) => [idOf(i + 1), i < 5 ? 2 : 3, false]),
    ['BOT-9', 3, true],
  ]);
});

test('marks rounds from the counters of the game rules', () => {
  const { knifeLive, firstBuy, firstLive, secondStart, secondLive, knifeEnd, firstEnd, defused } = match.moments;
  // The knife round counts as finished at first, so it ends with 1. The restart then sets the
  // counter back, which is why the first real round starts at 0 again and also ends with 1.
  expect(extract.roundStarts.map(({ tick, totalRoundsPlayed }) => [tick, totalRoundsPlayed])).toEqual([
    [65, 0],
    [firstBuy, 0],
    [secondStart, 1],
  ]);
  expect(extract.freezeEnds.map(({ tick }) => tick)).toEqual([knifeLive, firstLive, secondLive]);
  expect(extract.roundEnds.map((end) => [end.tick, end.winner, end.reason, end.totalRoundsPlayed])).toEqual([
    [knifeEnd, 2, 't_win', 1],
    [firstEnd, 2, 'bomb_exploded', 1],
    [defused, 3, 'bomb_defused', 2],
  ]);
});

test('samples everyone at each step, in order', () => {
  const { tick, roster } = extract.ticks;
  // The roster index may fall back only where the tick moves on; within one tick it has to rise,
  // so no player can appear twice.
  expect(tick.every((value, i) => i === 0 || value > tick[i - 1]! || roster[i]! > roster[i - 1]!)).toBe(true);
  // The one added is tick 1, which is sampled although it is no multiple of 8. A last tick of 80
  // would give 1, 8, 16 and so on up to 80, eleven ticks in all.
  expect(new Set(tick).size).toBe(Math.floor(match.lastTick / 8) + 1);
});

test('keeps what a player has and does', () => {
  const { weapons, loadouts, ticks } = extract;
  const thrower = rowAt(ticks, 2, match.moments.firstLive);
  expect(thrower).toMatchObject({ alive: 1, health: 100, armor: 100, helmet: 1, defuser: 0, x: -60, y: -1500 });
  // A loadout is a list of indexes into `weapons`. Two flashbangs are two entries, so duplicates
  // must survive.
  expect(loadouts[thrower.loadout!]!.map((weapon) => weapons[weapon])).toEqual([
    'knife_t',
    'AK-47',
    'Smoke Grenade',
    'Flashbang',
    'Flashbang',
    'Molotov',
  ]);
  // 800 to begin with, 5000 earned, 1000 for armour, 2700 and 1100 spent.
  expect(thrower.money).toBe(800 + 5000 - 1000 - 2700 - 1100);
  // Rows in `ticks` are 8 ticks apart, so the row found may be up to 7 ticks older than the one
  // asked for.
  const sniper = rowAt(ticks, 7, match.moments.secondPlanted + 16);
  expect([weapons[sniper.weapon!], sniper.isScoped, sniper.zoomLvl]).toEqual(['AWP', 1, 1]);
});

test('keeps every tick around a fight, and the recorded player while alive', () => {
  const { firstLive, planted, secondPlanted } = match.moments;
  const ticksOf = (rows: PlayerRowBlock, player: number) => rows.tick.filter((_, i) => rows.roster[i] === player - 1);
  // The window opens 40 ticks before the first expected row, so that rows kept too early would
  // show up and fail the test.
  const shooter = ticksOf(extract.fightTicks, 6).filter((tick) => tick > planted - 200 && tick < planted + 64);
  // Each tick from `planted - 160` to `planted + 63` must be there once, 224 in a row, although
  // the common step is 8.
  expect(shooter).toEqual(Array.from({ length: 64 + 160 }, (_, i) => planted - 160 + i));
  const pov = ticksOf(extract.povTicks!, 2);
  // As many rows as ticks in the span means that none is missing. The end is left out: from 100 up
  // to 103 there would be three rows.
  expect(pov.filter((tick) => tick >= firstLive && tick < secondPlanted)).toHaveLength(secondPlanted - firstLive);
  expect(new Set(extract.povTicks!.roster)).toEqual(new Set([1]));
  // The rows go on past the last living tick, so that a reader of the table sees the death itself.
  expect(rowAt(extract.povTicks!, 2, match.lastTick)).toMatchObject({ alive: 0, health: 0 });
});

test('a shot has its shooter, aim and kick', () => {
  const { shots, weapons } = extract;
  // Tables are stored by column; taking index 0 of each column puts the first shot back together
  // as one record.
  const first = Object.fromEntries(Object.entries(shots).map(([name, column]) => [name, column[0]!]));
  expect(first).toMatchObject({ playerIdx: 0, recoilIndex: 0, inaccuracy: 0.006 });
  expect(weapons[first.weaponIdx!]).toBe('AK-47');
  const row = rowAt(extract.fightTicks, 1, first.tick!);
  // Exact equality works because shots and player rows are rounded alike before they are written.
  expect([first.x, first.y, first.yaw]).toEqual([row.x, row.y, row.yaw]);
  // The kick comes after the shot, and settles.
  expect(first.punchPitch).toBe(0);
  // The view is still at 0 on the tick of the shot, is pushed to a negative pitch 4 ticks later
  // and is back at exactly 0 after 60.
  expect(rowAt(extract.fightTicks, 1, first.tick! + 4).punchPitch).toBeLessThan(0);
  expect(rowAt(extract.fightTicks, 1, first.tick! + 60).punchPitch).toBe(0);
});

test('kills and hits say who, how and where', () => {
  const { heBurst, exploded } = match.moments;
  // The victim had 100 health, so 42 damage leaves the 58 in `healthAfter`.
  expect(extract.hurts.find(({ weapon }) => weapon === 'hegrenade')).toMatchObject({
    tick: heBurst,
    attackerSteamId: idOf(1),
    victimSteamId: idOf(7),
    dmgHealth: 42,
    dmgArmor: 20,
    healthAfter: 58,
  });
  const finish = extract.kills.find(({ weapon }) => weapon === 'ak47')!;
  expect(finish).toMatchObject({ victimSteamId: idOf(7), headshot: true, throughSmoke: true, victimHadDefuser: true });
  // The killer has not moved since the first shot of the match, so the position of that shot is
  // also that of the kill.
  expect(finish.attackerPos).toEqual({ x: extract.shots.x[0], y: extract.shots.y[0], z: 0 });
  // A death by the bomb belongs to nobody: the attacker is null, not the player who planted it.
  expect(extract.kills.find(({ weapon }) => weapon === 'planted_c4')).toMatchObject({
    tick: exploded,
    attackerSteamId: null,
    attackerName: null,
  });
  expect(extract.kills.at(-1)!.victimSteamId).toBe(idOf(5));
});

test('grenades end where and when they go off', () => {
  const { smokePopped, flashPopped, heBurst, fireStarted } = match.moments;
  // A flight keeps its ticks and coordinates in parallel columns, so the last entry of each tells
  // when and where it ended.
  const flights = extract.grenades.map(({ kind, ticks, x, y, z }) => [
    kind,
    ...[ticks, x, y, z].map((c) => [...c].at(-1)),
  ]);
  const [he] = extract.effects.filter(({ kind }) => kind === 'he');
  // The paths of smoke and molotov stop one tick before they go off, those of flash and HE on the
  // tick itself. The HE has to end exactly where its effect is placed.
  expect(flights).toEqual([
    ['smoke', smokePopped - 1, 100, -300, 4],
    ['flash', flashPopped, 0, 900, 100],
    ['he', heBurst, he!.x, he!.y, he!.z],
    ['molotov', fireStarted - 1, expect.any(Number), expect.any(Number), expect.any(Number)],
  ]);
  expect(he).toMatchObject({ startTick: heBurst, throwerSteamId: idOf(1), throwerSide: 'T' });
  // Comparing the whole list also proves that nobody else was blinded and that the one blind is
  // not told twice.
  expect(extract.blinds).toEqual([
    { tick: flashPopped, attackerSteamId: idOf(2), victimSteamId: idOf(6), duration: 3.25 },
  ]);
});

test('a smoke carries its journal and the cloud grown from it', () => {
  const [smoke] = extract.smokes;
  const { startTick, endTick, frames, journalTicks } = smoke!;
  // The smoke and its flight are two records of one entity. The flight calls the number
  // `entityId`, and it equals the smoke's `entityIndex` here.
  expect(smoke).toMatchObject({
    voxelSize: 20,
    throwerSteamId: pov,
    team: 2,
    entityIndex: extract.grenades[0]!.entityId,
  });
  expect(extract.smokes).toHaveLength(1);
  // The smoke stands for 18 seconds of 64 ticks, 1152 in all.
  expect(endTick - startTick).toBe(18 * 64);
  expect(journalTicks!.length).toBeGreaterThan(100);
  expect(frames[0]!.tick).toBe(startTick);
  expect(frames.at(-1)!.tick).toBeLessThanOrEqual(endTick);
  const cloud = new Set<number>();
  // Frames hold only differences, so the cloud is rebuilt by applying them from the first one on.
  for (const { added, removed } of frames.slice(0, 60)) {
    // `delete` returns false for a voxel that is not in the set, so a frame that removes what was
    // never added fails here.
    for (const voxel of removed) expect(cloud.delete(voxel)).toBe(true);
    for (const voxel of added) cloud.add(voxel);
  }
  expect(cloud.size).toBeGreaterThan(500);
  // The floor is below the sixteenth layer.
  expect(Math.min(...[...cloud].map((voxel) => voxel & 31))).toBeGreaterThanOrEqual(15);
});

test('a fire burns flame by flame', () => {
  const [fire] = extract.infernos;
  const { fireStarted } = match.moments;
  expect(fire).toMatchObject({ startTick: fireStarted - 1, isIncendiary: false, throwerSteamId: idOf(2) });
  // The fire lasts 7 seconds less one tick, 447 ticks.
  expect(fire!.endTick - fire!.startTick).toBe(7 * 64 - 1);
  expect(fire!.patches.length).toBeGreaterThan(5);
  // Flames have their own spans: the one in slot 2 catches 16 ticks after the fire began and burns
  // until its end.
  expect(fire!.patches[2]).toMatchObject({ slot: 2, startTick: fire!.startTick + 16, endTick: fire!.endTick });
});

test('the bomb goes from hand to hand and is told once', () => {
  const { firstLive, planted, exploded, secondStart, bombDropped, secondPlanted, defuseBegun, defused } = match.moments;
  const told = extract.bomb.map(({ kind, tick, playerSteamId }) => [kind, tick, playerSteamId]);
  // The bomb is known both from game events and from its entities. An exact list in exact order
  // fails if one moment is told by both, or by neither.
  expect(told).toEqual([
    ['pickup', firstLive - 128, idOf(3)],
    ['plant_begin', planted - 205, idOf(3)],
    ['planted', planted, idOf(3)],
    ['exploded', exploded, idOf(3)],
    ['pickup', secondStart, idOf(3)],
    ['dropped', bombDropped, idOf(3)],
    ['pickup', bombDropped + 64, idOf(1)],
    ['plant_begin', bombDropped + 96, idOf(1)],
    // Nobody but the bomb tells of this one.
    ['plant_abort', bombDropped + 160, idOf(1)],
    ['plant_begin', bombDropped + 192, idOf(1)],
    ['planted', secondPlanted, idOf(1)],
    ['defuse_begin', defuseBegun, idOf(7)],
    ['defused', defused, idOf(7)],
  ]);
  const drop = extract.bomb.find(({ kind }) => kind === 'dropped');
  // The drop names the item on the ground by its `entityId`, which lets a reader join the two
  // lists.
  expect(extract.droppedItems.find(({ className }) => className === 'CC4')!.entityId).toBe(drop!.droppedItemId);
  expect(extract.bomb.find(({ kind }) => kind === 'defuse_begin')!.haskit).toBe(true);
});

test('bomb and blinds are told even when the recording has no events of them', () => {
  const path = join(folder, 'silent.dem');
  // The names in the second argument are the events to leave out of this recording. What happens
  // in the match stays the same.
  writeTwoRoundMatch(path, [
    ...(['bomb_pickup', 'bomb_dropped', 'bomb_beginplant', 'bomb_planted'] as const),
    ...(['bomb_begindefuse', 'bomb_defused', 'bomb_exploded', 'player_blind'] as const),
  ]);
  const silent = extractTo(path);
  // What is worked out from the entities alone must agree in ticks, players and order with what
  // the events tell.
  expect(silent.bomb).toEqual(extract.bomb);
  expect(silent.blinds).toEqual(extract.blinds);
});

test('a dropped gun slides, rests, slides again and is taken', () => {
  const { gunDropped, gunTaken } = match.moments;
  const gun = extract.droppedItems.find(({ dropTick }) => dropTick === gunDropped)!;
  expect(gun).toMatchObject({
    itemDefIndex: 7,
    endTick: gunTaken,
    endReason: 'picked_up',
    dropperSteamId: idOf(4),
    originalOwnerSteamId: idOf(4),
    pickedUpBySteamId: idOf(1),
    clipAmmo: 30,
    reserveAmmo: 90,
    wasActiveWeapon: true,
  });
  // A rest is kept as two samples with the same position, at its start and its end. Without the
  // second one, interpolation would let the gun creep during the rest; the slide starts on the
  // very next tick.
  const [restStart, restEnd, moved] = gun.samples.slice(-3);
  expect(restStart!.position).toEqual(restEnd!.position);
  expect(moved!.tick - restEnd!.tick).toBe(1);
});

test('doors turn, and come back closed with the next round', () => {
  const { doorOpened, secondStart } = match.moments;
  const [door] = extract.doors;
  expect(extract.doors).toHaveLength(1);
  // Only changes are sampled. The new round shuts the door on its first tick by setting it back to
  // state 0 and angle 90.
  expect(door!.samples.map(({ tick, state, angles }) => [tick, state, angles.y])).toEqual([
    [1, 0, 90],
    [doorOpened, 1, 45],
    [doorOpened + 16, 2, 0],
    [secondStart, 0, 90],
  ]);
  // The door is reset in place and is not removed and made again, unlike the prop in the next
  // test.
  expect(door!.removedTicks).toEqual([]);
});

test('what people break is gone until the next round', () => {
  const brokenTick = match.moments.doorOpened + 16;
  const [prop] = extract.props;
  // The two lists are read as pairs: present from tick 1 until it breaks, then again from the
  // start of the second round with no end.
  expect(prop).toMatchObject({ createdTicks: [1, match.moments.secondStart], removedTicks: [brokenTick] });
  expect(extract.breakables).toMatchObject([{ tick: brokenTick, otherType: 'prop_dynamic', attackerSteamId: idOf(1) }]);
});

test('a recording that was cut off is read to its last whole command', () => {
  const whole = readFileSync(demoPath);
  const path = join(folder, 'torn.dem');
  writeFileSync(path, whole);
  // Cutting by size takes no heed of where a command ends, so the last one is likely to be
  // incomplete.
  truncateSync(path, Math.floor(whole.length * 0.6));
  const before = readFileSync(path);
  const torn = extractTo(path);
  expect(torn.lastTick).toBeGreaterThan(match.moments.firstLive);
  expect(torn.lastTick).toBeLessThan(match.lastTick);
  // A missing end is no gap. The recording just has an earlier last tick.
  expect(torn.gaps).toEqual([]);
  const sameRows = extract.ticks.x.slice(0, torn.ticks.x.length);
  // The rows of the torn recording must be the beginning of the whole one's, so nothing half read
  // gets into the table.
  expect(torn.ticks.x).toEqual(sameRows);
  // Reading must leave the recording itself as it was, byte for byte.
  expect(readFileSync(path).equals(before)).toBe(true);
});

// One file is too short to have a header and the other starts with the header of the older Source
// demos.
test.each([
  ['an empty file', Buffer.alloc(0)],
  ['something else', Buffer.from('HL2DEMO\0 and more')],
])('%s is no recording', (_, content) => {
  const path = join(folder, 'other.dem');
  writeFileSync(path, content);
  expect(() => extractMatch(path, { tickStep: 8 })).toThrow('not a source2 demo');
});

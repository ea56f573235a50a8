/*
 * Checks the mapping between demo ticks and wall-clock time in both directions, and which sync
 * survives when a snapshot is built anew. The expected times are worked out by hand from one small
 * sync, to which measured adds corrections whose basis matches. The carrySync cases then use
 * moved, synthetic and calibrated variants of the same sync, and compare the kill times along with
 * it.
 */
import { expect, test } from 'vitest';
import type { ClockSpace, DemoSnapshot, DemoSync, SyncCalibration } from '../records/demo-snapshot.ts';
import { carrySync, type VideoKind } from './carry-sync.ts';
import { tickAtWallMs, tickForVideoTime, videoTimeForTick, viewShiftAt, wallMsForTick } from './demo-clock.ts';
import { baseSyncStamp } from './demo-stamps.ts';

/**
 * At 64 ticks a second a tick lasts 15.625 ms. Round 1 reaches tick 6400 at 190,000 ms, 20 ms
 * before round 2's anchor, and round 2 reaches tick 12,800 at 290,020 ms, 20 ms after round 3's.
 * So the sync holds both a gap and an overlap.
 */
const plain: DemoSync = {
  syncVersion: 3,
  anchorSource: 'roundStart',
  roundOffset: 0,
  gsiLagMs: 80,
  tickrate: 64,
  anchors: [
    { round: 1, tick: 640, wallMs: 100_000 },
    { round: 2, tick: 6400, wallMs: 190_020 },
    { round: 3, tick: 12_800, wallMs: 290_000 },
  ],
  quality: { grade: 'good', pairedEvents: 20, medianAbsMs: 20, p95AbsMs: 60 },
};

/**
 * The basis is stamped from the given sync, otherwise calibrationOf would ignore the measurements.
 * The spread comes last, so a case can override the version.
 */
const measured = (calibration: Partial<SyncCalibration>, sync = plain): DemoSync => ({
  ...sync,
  calibration: { version: 2, basis: baseSyncStamp(sync), measuredAt: 1, ...calibration },
});

const knots = [
  { tick: 1000, ms: 10 },
  { tick: 2000, ms: 30 },
];
// From tick 1000 to 1064 half a tick late, from 2000 to 2010 a quarter early.
const view = { version: 4, spans: [1000, 64, 50, 1000, 10, -25], turns: 2, accepted: 2 };
/**
 * The pov knot is needed: without knots for the picture, the view's correction isn't applied at
 * all.
 */
const viewed = measured({ pov: [{ tick: 0, ms: 20 }], view });

// Without a calibration the time is the anchor's plus the ticks since then: tick 704 is 64 ticks
// past 640, so 101,000 ms. Knots add their own ms: tick 1600 lies 0.6 of the way from 10 to 30,
// which adds 22 to 115,000.
test.each<{ name: string; sync: DemoSync; tick: number; clock?: ClockSpace; wallMs: number }>([
  { name: 'before the first anchor', sync: plain, tick: 0, wallMs: 90_000 },
  { name: 'on an anchor', sync: plain, tick: 6400, wallMs: 190_020 },
  { name: 'just before it', sync: plain, tick: 6336, wallMs: 189_000 },
  { name: 'after the last', sync: plain, tick: 12_864, wallMs: 291_000 },
  { name: 'a missing tickrate', sync: { ...plain, tickrate: 0 }, tick: 704, wallMs: 101_000 },
  { name: 'before the first knot', sync: measured({ world: knots }), tick: 640, wallMs: 100_010 },
  { name: 'between knots', sync: measured({ world: knots }), tick: 1600, wallMs: 115_022 },
  { name: 'after the last knot', sync: measured({ world: knots }), tick: 6400, wallMs: 190_050 },
  { name: 'knots of the other clock', sync: measured({ world: knots }), clock: 'pov', tick: 640, wallMs: 100_000 },
  { name: 'an old calibration', sync: measured({ world: knots, version: 1 }), tick: 640, wallMs: 100_000 },
  {
    name: 'one that was measured on another sync',
    sync: { ...measured({ world: knots }), roundOffset: 1 },
    tick: 640,
    wallMs: 100_000,
  },
  { name: 'a turn of the view', sync: viewed, clock: 'pov', tick: 1024, wallMs: 106_020 - 4.6 - 7.8125 },
  // Two thirds of it, where the shift is on its way from 0.5 to -0.25.
  {
    name: 'a second after it',
    sync: viewed,
    clock: 'pov',
    tick: 1128,
    wallMs: 107_645 - (2 / 3) * (4.6 + (0.5 - (0.75 * 64) / 936) * 15.625),
  },
  { name: 'two seconds after it', sync: viewed, clock: 'pov', tick: 1192, wallMs: 108_645 },
  { name: 'the picture without the view', sync: viewed, clock: 'povBase', tick: 1024, wallMs: 106_020 },
  { name: 'a view without knots', sync: measured({ view }), clock: 'pov', tick: 1024, wallMs: 106_000 },
  {
    name: 'a view of another version',
    sync: measured({ pov: [{ tick: 0, ms: 20 }], view: { ...view, version: 3 } }),
    clock: 'pov',
    tick: 1024,
    wallMs: 106_020,
  },
])('a tick $name', ({ sync, tick, clock, wallMs }) => {
  expect(wallMsForTick(sync, tick, clock)).toBeCloseTo(wallMs, 6);
});

test('the shift of the view is held at both ends', () => {
  // Tick 1532 is midway between the first span's end at 1064 and the second's start at 2000, so
  // the shift is midway between 0.5 and -0.25.
  expect([0, 1000, 1532, 3000].map((tick) => viewShiftAt(viewed, tick))).toEqual([0.5, 0.5, 0.125, -0.25]);
});

// One sync carries all the corrections, so the search for a tick has to settle with world knots,
// with picture knots, and with the view's shift on top.
test.each<ClockSpace>(['world', 'pov', 'povBase'])('every tick is found again by its time on the clock %s', (clock) => {
  const sync = measured({ world: knots, pov: knots, view });
  for (let tick = 0; tick < 15_000; tick += 7) {
    const found = tickAtWallMs(sync, wallMsForTick(sync, tick, clock), clock);
    // Rounds 2 and 3 overlap by 20 ms: there two ticks have one time, and the later round counts.
    const isShared = tick >= 12_798 && tick < 12_800;
    expect(found).toBeCloseTo(isShared ? found : tick, 4);
    expect(wallMsForTick(sync, found, clock)).toBeCloseTo(wallMsForTick(sync, tick, clock), 4);
  }
});

test('no tick belongs to the time between two rounds', () => {
  // Counted from round 1, this time gives tick 6400.64, which is capped at the tick where round 2
  // begins.
  expect(tickAtWallMs(plain, 190_010)).toBe(6400);
});

test('videos count from their first frame, with what the user moved the demo by', () => {
  const start = { videoStartTime: 95_000, nudgeMs: 500 };
  // The nudge is added to the wall time: 100,000 + 500 - 95,000 ms makes 5.5 s. On the way back it
  // is subtracted, and ticks below 0 become 0.
  expect(videoTimeForTick(plain, 640, 'world', start)).toBe(5.5);
  expect(videoTimeForTick(plain, 0, 'world', start)).toBe(-4.5);
  expect(tickForVideoTime(plain, 5.5, 'world', start)).toBe(640);
  expect(tickForVideoTime(plain, -100, 'world', start)).toBe(0);
});

const snapshotWith = (sync: DemoSync | undefined, povSteamId = 'me'): DemoSnapshot => {
  const kill = { round: 1, tick: 1000, attackerSteamId: 'me', victimSteamId: 'x', weapon: 'ak47', headshot: true };
  return {
    snapshotVersion: 1,
    source: 'manual',
    sourceMatchId: 'local-x.dem',
    capturedAt: 1,
    parserVersion: 1,
    mapName: 'de_nuke',
    players: [],
    povSteamId,
    sync,
    povKills: sync ? [{ ...kill, wallMs: wallMsForTick(sync, 1000) }] : [],
    povDeaths: [],
  };
};
/**
 * Moving the anchors by even 5 ms changes the base stamp, so a calibration of the plain sync no
 * longer fits.
 */
const shifted = (ms: number): DemoSync => ({
  ...plain,
  anchors: plain.anchors.map((anchor) => ({ ...anchor, wallMs: anchor.wallMs + ms })),
});
const synthetic = { ...plain, synthetic: true };
const calibrated = measured({ pov: knots, world: knots });

// For sound only, the limit is 250 ms between the two syncs without their calibration: a shift of
// 200 keeps the old sync, 300 takes the new one. A recording with its picture takes the new sync
// and gets the old calibration only if the base stamps agree.
test.each<{
  name: string;
  video?: VideoKind;
  before: DemoSync | undefined;
  player?: string;
  next: DemoSync | undefined;
  kept: DemoSync | undefined;
}>([
  { name: 'a recording takes the new sync', before: plain, next: shifted(5), kept: shifted(5) },
  { name: 'measurements of the same mapping stay', before: calibrated, next: plain, kept: calibrated },
  { name: 'those of another go', before: calibrated, next: shifted(5), kept: shifted(5) },
  { name: 'another player begins anew', before: calibrated, player: 'other', next: plain, kept: plain },
  { name: 'a made-up sync is not carried', before: synthetic, next: plain, kept: plain },
  {
    name: 'a render keeps its own when the events tell nothing',
    video: { povRender: true },
    before: plain,
    next: undefined,
    kept: plain,
  },
  { name: 'a render keeps its own', video: { povRender: true }, before: plain, next: shifted(900), kept: plain },
  {
    name: 'sound keeps what its picture told',
    video: { audioOnly: true },
    before: calibrated,
    next: shifted(200),
    kept: calibrated,
  },
  {
    name: 'but not when the events have moved',
    video: { audioOnly: true },
    before: calibrated,
    next: shifted(300),
    kept: shifted(300),
  },
  {
    name: 'sound without measurements',
    video: { audioOnly: true },
    before: plain,
    next: shifted(200),
    kept: shifted(200),
  },
])('$name', ({ video = {}, before, player, next, kept }) => {
  // A case without a player falls back to the default 'me', the same as in the new snapshot.
  const carried = carrySync(snapshotWith(before, player), snapshotWith(next), video);
  expect(carried.sync).toEqual(kept);
  if (kept) expect(carried.povKills[0]!.wallMs).toBe(Math.round(wallMsForTick(kept, 1000)));
});

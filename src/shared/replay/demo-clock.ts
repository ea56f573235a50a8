import { tickrateOf } from '../game-constants.ts';
import type {
  ClockKnot,
  ClockSpace,
  DemoSync,
  SyncCalibration,
  ViewClockCalibration,
} from '../records/demo-snapshot.ts';
import { baseSyncStamp } from './demo-stamps.ts';
import { lastRowAt } from './player-series.ts';

/** Where a video begins on the clock of its sync, and what the user has moved the demo by. */
export type VideoStart = { videoStartTime: number; nudgeMs?: number };

const oldestCalibration = 2;
const viewClockVersion = 4;
/** The picture shows a turn of the camera this much before its tick. */
const viewLeadMs = 4.6;
/** A measured span counts whole up to here, and not at all from there on. */
const wholeWeightSeconds = 0.5;
const noWeightSeconds = 2;

/** The wall-clock ms of a demo tick, on the clock of the video's `videoStartTime`. */
export const wallMsForTick = (sync: DemoSync, tick: number, clock: ClockSpace = 'world') =>
  baseMsAt(sync, anchorAt(sync, tick), tick) + correctionAt(sync, tick, clock);

/** The tick, with its fraction, that `wallMsForTick` maps to this time. */
export function tickAtWallMs(sync: DemoSync, wallMs: number, clock: ClockSpace = 'world'): number {
  const { anchors } = sync;
  // Where two rounds overlap by a few ms, the later one has begun.
  const begun = anchors.findLastIndex(({ tick }) => wallMsForTick(sync, tick, clock) <= wallMs);
  const anchor = anchors[Math.max(0, begun)]!;
  const ticksPerMs = tickrateOf(sync) / 1000;
  const solve = (correctionMs: number) => anchor.tick + (wallMs - correctionMs - anchor.wallMs) * ticksPerMs;
  let tick = solve(0);
  // Corrections change far more slowly than time passes, so this settles within a few turns.
  for (let turn = 0; turn < 50; turn++) {
    const better = solve(correctionAt(sync, tick, clock));
    const moved = Math.abs(better - tick);
    tick = better;
    if (moved < 1e-7) break;
  }
  const next = anchors[Math.max(0, begun) + 1];
  return next ? Math.min(tick, next.tick) : tick;
}

/** Seconds into the video; negative before its first frame. */
export const videoTimeForTick = (
  sync: DemoSync,
  tick: number,
  clock: ClockSpace,
  { videoStartTime, nudgeMs = 0 }: VideoStart,
) => (wallMsForTick(sync, tick, clock) + nudgeMs - videoStartTime) / 1000;

/** The whole tick that shows at a time of the video. */
export const tickForVideoTime = (
  sync: DemoSync,
  seconds: number,
  clock: ClockSpace,
  { videoStartTime, nudgeMs = 0 }: VideoStart,
) => Math.max(0, Math.round(tickAtWallMs(sync, videoStartTime - nudgeMs + seconds * 1000, clock)));

/** Undefined when it was measured on another sync than this one. */
export function calibrationOf(sync: DemoSync): SyncCalibration | undefined {
  const { calibration } = sync;
  if (!calibration || calibration.version < oldestCalibration) return undefined;
  let known = fitting.get(calibration);
  if (known?.sync !== sync) {
    known = { sync, fits: calibration.basis === baseSyncStamp(sync) };
    fitting.set(calibration, known);
  }
  return known.fits ? calibration : undefined;
}

const fitting = new WeakMap<SyncCalibration, { sync: DemoSync; fits: boolean }>();

/** How far the picture's view runs behind the demo, in ticks. */
export function viewShiftAt(sync: DemoSync, tick: number): number {
  const view = calibrationOf(sync)?.view;
  if (view?.version !== viewClockVersion) return 0;
  const { pointTicks, shifts } = measuredSpansOf(view);
  return valueAt(pointTicks, shifts, tick);
}

const anchorAt = ({ anchors }: DemoSync, tick: number) =>
  anchors[
    Math.max(
      0,
      anchors.findLastIndex((anchor) => anchor.tick <= tick),
    )
  ]!;

const baseMsAt = (sync: DemoSync, anchor: { tick: number; wallMs: number }, tick: number) =>
  anchor.wallMs + ((tick - anchor.tick) / tickrateOf(sync)) * 1000;

function correctionAt(sync: DemoSync, tick: number, clock: ClockSpace): number {
  const calibration = calibrationOf(sync);
  const knots = clock === 'world' ? calibration?.world : calibration?.pov;
  if (!knots?.length) return 0;
  const knotMs = knotMsAt(knots, tick);
  return clock === 'pov' ? knotMs + viewTermAt(sync, tick) : knotMs;
}

function viewTermAt(sync: DemoSync, tick: number): number {
  const view = calibrationOf(sync)?.view;
  if (view?.version !== viewClockVersion) return 0;
  const tickrate = tickrateOf(sync);
  const secondsAway = ticksFromSpans(view, tick) / tickrate;
  const fading = (secondsAway - wholeWeightSeconds) / (noWeightSeconds - wholeWeightSeconds);
  const weight = 1 - Math.min(1, Math.max(0, fading));
  return weight && weight * (-viewLeadMs - (viewShiftAt(sync, tick) * 1000) / tickrate);
}

const knotTicks = new WeakMap<readonly ClockKnot[], { ticks: number[]; values: number[] }>();

function knotMsAt(knots: readonly ClockKnot[], tick: number): number {
  let columns = knotTicks.get(knots);
  if (!columns) {
    columns = { ticks: knots.map((knot) => knot.tick), values: knots.map(({ ms }) => ms) };
    knotTicks.set(knots, columns);
  }
  return valueAt(columns.ticks, columns.values, tick);
}

/** Linear between the ticks, held beyond both ends; 0 without any. */
function valueAt(ticks: readonly number[], values: readonly number[], tick: number): number {
  if (ticks.length === 0) return 0;
  const before = lastRowAt(ticks, tick);
  if (before < 0) return values[0]!;
  const from = values[before]!;
  const to = values[before + 1];
  if (to === undefined) return from;
  return from + ((to - from) * (tick - ticks[before]!)) / (ticks[before + 1]! - ticks[before]!);
}

type MeasuredSpans = { starts: number[]; ends: number[]; pointTicks: number[]; shifts: number[] };

const decodedSpans = new WeakMap<ViewClockCalibration, MeasuredSpans>();

function measuredSpansOf(view: ViewClockCalibration): MeasuredSpans {
  let decoded = decodedSpans.get(view);
  if (!decoded) {
    const { spans = [] } = view;
    const starts: number[] = [];
    const ends: number[] = [];
    const points: { tick: number; shift: number }[] = [];
    for (let i = 0; i + 2 < spans.length; i += 3) {
      const start = (starts.at(-1) ?? 0) + spans[i]!;
      const end = start + spans[i + 1]!;
      const shift = spans[i + 2]! / 100;
      starts.push(start);
      ends.push(end);
      points.push({ tick: start, shift }, { tick: end, shift });
    }
    points.sort((a, b) => a.tick - b.tick);
    decoded = { starts, ends, pointTicks: points.map(({ tick }) => tick), shifts: points.map(({ shift }) => shift) };
    decodedSpans.set(view, decoded);
  }
  return decoded;
}

function ticksFromSpans(view: ViewClockCalibration, tick: number): number {
  const { starts, ends } = measuredSpansOf(view);
  const span = lastRowAt(starts, tick);
  const pastEnd = span < 0 ? Infinity : Math.max(0, tick - ends[span]!);
  const toNext = (starts[span + 1] ?? Infinity) - tick;
  return Math.min(pastEnd, toNext);
}

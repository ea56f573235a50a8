import type { Side } from '../../../shared/records/basics.ts';

/** How much of the map each side holds along a match, each 0 to 1. Firm is what nobody could dispute. */
export type Shares = {
  /** Video seconds. */
  times: readonly number[];
  ct: readonly number[];
  t: readonly number[];
  ctFirm: readonly number[];
  tFirm: readonly number[];
  contested: readonly number[];
};

/** Point lists in a box of 100 by 100, as SVG takes them. */
export type ShareGraph = {
  ctArea: string;
  tArea: string;
  ctHardArea: string;
  tHardArea: string;
  contestedArea: string;
  ctBoundary: string;
  tBoundary: string;
  ctHardBoundary: string;
  tHardBoundary: string;
  leadLine: string;
  /** The lead line in pieces, by who leads. */
  swingRuns: { side: Side; points: string }[];
  x0: number;
  x1: number;
};

type Point = [x: number, y: number];

/** How much of each new sample the lead takes on: a single peek is no swing. */
const leadWeight = 0.3;
const leadScale = 50;

const written = (points: readonly Point[]) => points.map(([x, y]) => `${x.toFixed(3)},${y.toFixed(2)}`).join(' ');

/** Each sample with half of both its neighbours. */
const smoothed = (values: readonly number[]) =>
  values.map((value, i) => ((values[i - 1] ?? value) + 2 * value + (values[i + 1] ?? value)) / 4);

const atMost = (values: readonly number[], limits: readonly number[]) =>
  values.map((value, i) => Math.min(value, limits[i]!));

export function shareGraph(shares: Shares, xOf: (seconds: number) => number): ShareGraph | null {
  const { times } = shares;
  if (times.length < 2) return null;
  const xs = times.map((seconds) => Math.min(100, Math.max(0, xOf(seconds))));
  const line = (values: readonly number[], yOf: (value: number) => number) =>
    values.map((value, i): Point => [xs[i]!, yOf(value)]);
  const x0 = xs[0]!;
  const x1 = xs.at(-1)!;
  const closed = (points: readonly Point[], y: number) => written([[x0, y], ...points, [x1, y]]);

  const ct = smoothed(shares.ct);
  const t = smoothed(shares.t);
  const fromTop = (share: number) => share * 100;
  const fromFoot = (share: number) => 100 - share * 100;
  const ctLine = line(ct, fromTop);
  const tLine = line(t, fromFoot);
  const ctHard = line(atMost(smoothed(atMost(shares.ctFirm, shares.ct)), ct), fromTop);
  const tHard = line(atMost(smoothed(atMost(shares.tFirm, shares.t)), t), fromFoot);
  const contested = smoothed(shares.contested);
  const above = line(contested, (share) => 50 - share * 50);
  const below = line(contested, (share) => 50 + share * 50);

  let lead = ct[0]! - t[0]!;
  const leads = ct.map((share, i) => (lead += (share - t[i]! - lead) * leadWeight));
  const leadLine = line(leads, (value) => 50 - value * leadScale);
  return {
    ctArea: closed(ctLine, 0),
    tArea: closed(tLine, 100),
    ctHardArea: closed(ctHard, 0),
    tHardArea: closed(tHard, 100),
    contestedArea: written([...above, ...below.toReversed()]),
    ctBoundary: written(ctLine),
    tBoundary: written(tLine),
    ctHardBoundary: written(ctHard),
    tHardBoundary: written(tHard),
    leadLine: written(leadLine),
    swingRuns: swingRuns(leadLine),
    x0,
    x1,
  };
}

/** Cuts the lead line where it crosses the middle. */
function swingRuns(line: readonly Point[]): ShareGraph['swingRuns'] {
  const runs: { side: Side; points: Point[] }[] = [];
  line.forEach((point, i) => {
    const side: Side = point[1] <= 50 ? 'CT' : 'T';
    const run = runs.at(-1);
    if (run?.side === side) return void run.points.push(point);
    const before = line[i - 1];
    if (!run || !before) return void runs.push({ side, points: [point] });
    const part = (50 - before[1]) / (point[1] - before[1]);
    const crossing: Point = [before[0] + (point[0] - before[0]) * part, 50];
    run.points.push(crossing);
    runs.push({ side, points: [crossing, point] });
  });
  return runs.map(({ side, points }) => ({ side, points: written(points) }));
}

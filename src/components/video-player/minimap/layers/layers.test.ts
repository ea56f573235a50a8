/*
 * Runs the layers on one round of a generated match and looks at the canvas calls they make, so no
 * real canvas is needed. The round, its kills and its bomb events are prepared once for the whole
 * module, while each test builds its own context and list of calls. The checks cover fog, marks
 * that follow a moved dot, and the geometry of trails.
 */
import { describe, expect, test } from 'vitest';
import { playMatch } from '../../../../../test/pretend/match-maker/play-match.ts';
import { artifactOf } from '../../../../../test/pretend/match-maker/to-artifact.ts';
import { radarCalibrationOf, worldToRadar } from '../../../../shared/maps/radar-calibration.ts';
import { themePalette } from '../../../../shared/theme/palette.ts';
import { drawBombProgress } from './bomb-layer.ts';
import { drawDamageNumbers, drawDeathMarks, drawKillLines } from './kill-layer.ts';
import { contextOf, type Sight } from './paint-round.ts';
import { displacementOf, playerDotsFor } from './player-dots.ts';
import { prepareRound } from '../round-data.ts';
import { drawShotTracers } from './shot-layer.ts';
import { drawTrails, trailPoints, trailRibbon } from './trails.ts';

const artifact = artifactOf(playMatch({ rounds: 3 }), { clouds: false });
/**
 * The 2 here and the index in `artifact.rounds[2]` belong together: change one without the other
 * and the rows no longer fit the round.
 */
const ofRound = <Row extends { round: number }>(rows: readonly Row[] = []) => rows.filter((row) => row.round === 2);
const round = prepareRound({
  ...artifact,
  artifactVersion: artifact.version,
  round: artifact.rounds[2]!,
  povTicks: undefined,
  kills: ofRound(artifact.kills),
  hurts: ofRound(artifact.hurts),
  bomb: ofRound(artifact.bomb),
});
const cal = radarCalibrationOf('de_mirage')!;
const { kills = [], bomb = [], shots } = round.data;
/**
 * The tests below read the attacker's dot and position, so a kill without an attacker won't do. If
 * the match had none, `kill.tick` would throw while the tests are still being collected.
 */
const kill = kills.find(({ attackerSteamId }) => attackerSteamId)!;

type Call = { name: string; args: number[] };

/** A layer's context at a tick, and what is drawn on it. */
function contextAt(tick: number, sight?: Sight) {
  const calls: Call[] = [];
  const gradient = { addColorStop() {} };
  const target: Record<string, unknown> = {
    canvas: { width: 1024, height: 1024 },
    // Gradients need a real return value: a recorded call returns undefined, and `addColorStop` on
    // that would throw.
    createLinearGradient: () => gradient,
    createRadialGradient: () => gradient,
  };
  // Any method that `target` doesn't know becomes a recorder of its name and arguments. Plain
  // writes such as `lineWidth` have no trap, so they land on `target` and can be read back.
  const ctx = new Proxy(target, {
    get: (known, name: string) => known[name] ?? ((...args: number[]) => void calls.push({ name, args })),
  }) as unknown as CanvasRenderingContext2D;
  // With a frame as large as `cssSide`, scale 1 and no offset, a screen pixel is exactly one radar
  // pixel, so expected positions need no conversion.
  const context = contextOf({
    ctx,
    palette: themePalette('fathom', 'dark'),
    cal,
    round,
    tick,
    level: 0,
    povSteamId: artifact.players[0]!.steamId,
    frame: { x: 0, y: 0, side: 1024 },
    cssSide: 1024,
    scale: 1,
    left: 0,
    top: 0,
    trail: { seconds: 4, strength: 1 },
    sight,
    hasNames: true,
    reducedMotion: false,
    animationSeconds: 0,
    clockSeconds: 0,
  });
  return { context, calls };
}

/**
 * Intel alpha stays 1, so whatever is missing from the picture is missing because of
 * `playerVisible`, not because it was drawn faintly.
 */
const hidden: Sight = {
  fogTeams: { CT: true, T: true },
  playerVisible: () => false,
  playerIntelAlpha: () => 1,
};
const begin = bomb.find(({ kind }) => kind === 'plant_begin') ?? bomb.find(({ kind }) => kind === 'defuse_begin');

describe.each([
  { name: 'kill lines', draw: drawKillLines, tick: kill.tick + 10 },
  { name: 'death marks', draw: drawDeathMarks, tick: kill.tick + 10 },
  { name: 'shots', draw: drawShotTracers, tick: kill.tick + 1 },
  { name: 'trails', draw: drawTrails, tick: kill.tick },
])('$name', ({ draw, tick }) => {
  test('are drawn, and hidden by fog', () => {
    // The seen run proves that there is something to draw at this tick; without it, an empty
    // fogged run would prove nothing.
    const [seen, fogged] = [contextAt(tick), contextAt(tick, hidden)];
    draw(seen.context);
    draw(fogged.context);
    expect(seen.calls.some(({ name }) => name === 'stroke' || name === 'fill')).toBe(true);
    expect(fogged.calls.filter(({ name }) => name === 'stroke' || name === 'fill')).toEqual([]);
  });
});

test('fog hides damage and work at the bomb too', () => {
  expect(begin).toBeDefined();
  // Damage numbers last one second, so five ticks after the kill the number of a hit at that
  // moment would still be up.
  for (const tick of [kill.tick + 5, begin!.tick + 20]) {
    const { context, calls } = contextAt(tick, hidden);
    drawDamageNumbers(context);
    drawBombProgress(context);
    expect(calls.filter(({ name }) => name === 'drawImage' || name === 'stroke')).toEqual([]);
  }
});

test('marks follow a dot that was moved out of a stack', () => {
  const { context, calls } = contextAt(kill.tick + 1);
  // The dots are cached by context, so moving this object is what the layers see when they ask for
  // the dots later. `truePx` and `truePy` stay, which makes the displacement 30 and -20.
  const attacker = playerDotsFor(context).get(kill.attackerSteamId!)!;
  attacker.px += 30;
  attacker.py -= 20;
  expect(displacementOf(playerDotsFor(context), kill.attackerSteamId)).toEqual({ dx: 30, dy: -20 });
  drawKillLines(context);
  const from = worldToRadar(cal, kill.attackerPos!.x, kill.attackerPos!.y);
  const starts = () => calls.filter(({ name }) => name === 'moveTo').map(({ args }) => args);
  expect(starts()).toContainEqual([from.x + 30, from.y - 20]);

  // `lastIndexOf` answers -1 when no shot shares the tick of the kill, hence the check before the
  // row is used.
  const row = Array.from(shots!.tick).lastIndexOf(kill.tick);
  expect(row).toBeGreaterThanOrEqual(0);
  drawShotTracers(context);
  const muzzle = worldToRadar(cal, shots!.x[row]!, shots!.y[row]!);
  // The shot in this row may belong to another player than the attacker, so its own shooter's
  // displacement is looked up.
  const moved = displacementOf(playerDotsFor(context), artifact.players[shots!.playerIdx[row]!]!.steamId);
  expect(starts()).toContainEqual([muzzle.x + moved.dx, muzzle.y + moved.dy]);
});

describe('a trail', () => {
  const column = (values: number[]) => Float64Array.from(values);
  // Rows are 8 ticks apart, so five values span the ticks 0 to 32.
  const series = (x: number[], alive = x.map(() => 1)) =>
    ({
      ticks: column(x.map((_, i) => i * 8)),
      x: column(x),
      y: column(x.map(() => 0)),
      z: column(x.map(() => 0)),
      yaw: column(x.map(() => 0)),
      health: column(x.map(() => 100)),
      alive: column(alive),
    }) as never;

  // A quarter second at 64 ticks is 16 ticks: back from 32 that is tick 16, the third row, where x
  // is 20. The leap from 10 to 900 within 8 ticks counts as a respawn, and a dead row cuts the
  // trail just after it.
  test.each([
    { name: 'goes back as long as asked', x: [0, 10, 20, 30, 40], seconds: 0.25, from: 20 },
    { name: 'begins after a respawn', x: [0, 10, 900, 910, 920], seconds: 9, from: 900 },
    { name: 'begins after a death', x: [0, 10, 20, 30, 40], alive: [1, 0, 1, 1, 1], seconds: 9, from: 20 },
  ])('$name', ({ x, alive, seconds, from }) => {
    const points = trailPoints(series(x, alive), 32, 64, seconds);
    expect([points[0]!.x, points.at(-1)]).toEqual([from, { x: x.at(-1), y: 0, z: 0, t: 1 }]);
  });

  test('has none for the dead, and none without time', () => {
    expect(trailPoints(series([0, 10], [1, 0]), 8, 64, 4)).toEqual([]);
    expect(trailPoints(series([0, 10]), 8, 64, 0)).toEqual([]);
  });

  test('keeps its width around corners', () => {
    const points = [
      { px: 0, py: 0, t: 0 },
      { px: 10, py: 0, t: 0.5 },
      { px: 10, py: 10, t: 1 },
    ];
    const ribbon = trailRibbon(points, 4, 4);
    // Half of width 4 is 2. At the right-angled corner it grows to about 2.83, which keeps both
    // edges 2 away from each leg.
    expect(ribbon.map(({ hw }) => hw)).toEqual([2, expect.closeTo(2 * Math.SQRT2), 2]);
    expect(trailRibbon([points[0]!, { px: 1, py: 0, t: 1 }], 4, 4)).toEqual([]);
  });
});

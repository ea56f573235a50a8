import type { RadarPoint } from '../../../shared/maps/radar-calibration.ts';
import { type BoardView, fitView, type FreeArea, type Region } from './board-view.ts';
import type { PlayerDot } from './layers/player-dots.ts';

/** World units within which two enemies are about to meet. */
const fightUnits = 1300;
const marginPx = 90;
/** A view that is off by less than this stays. */
const toleratedShift = 0.12;
const toleratedGrowth = 1.25;

type Actor = Pick<PlayerDot, 'truePx' | 'truePy' | 'smp' | 'pl'>;

/** Where enemies are near each other, with the bomb; the whole field while they are apart. */
export function actionRegion(players: readonly Actor[], bomb: RadarPoint | undefined): Region | undefined {
  const isNearEnemy = ({ smp, pl }: Actor) =>
    players.some(
      (other) => other.pl.teamNum !== pl.teamNum && Math.hypot(other.smp.x - smp.x, other.smp.y - smp.y) < fightUnits,
    );
  const fighting = players.filter(isNearEnemy);
  const points = (fighting.length ? fighting : players).map(({ truePx, truePy }) => ({ x: truePx, y: truePy }));
  if (bomb) points.push(bomb);
  if (!points.length) return undefined;
  const xs = points.map(({ x }) => x);
  const ys = points.map(({ y }) => y);
  return {
    x0: Math.min(...xs) - marginPx,
    y0: Math.min(...ys) - marginPx,
    x1: Math.max(...xs) + marginPx,
    y1: Math.max(...ys) + marginPx,
  };
}

/** The view to move to, or nothing while the one there still does: a camera that never rests can't be watched. */
export function followAction(view: BoardView, region: Region, side: number, area: FreeArea): BoardView | undefined {
  const wanted = fitView(region, side, area);
  const growth = wanted.scale / view.scale;
  const centerOf = ({ scale }: BoardView, offset: number) => (side / 2 - offset) / scale / side;
  const shift = Math.hypot(
    centerOf(wanted, wanted.x) - centerOf(view, view.x),
    centerOf(wanted, wanted.y) - centerOf(view, view.y),
  );
  const isClose = growth < toleratedGrowth && growth > 1 / toleratedGrowth && shift * wanted.scale < toleratedShift;
  return isClose ? undefined : wanted;
}

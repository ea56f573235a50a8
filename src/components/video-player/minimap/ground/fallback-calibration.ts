/*
 * Makes a calibration from the positions of one round, so that drawing which needs one also works
 * where no radar exists. The result is kept under the round object for as long as that object
 * lives.
 */
import type { RadarCalibration } from '../../../../shared/maps/radar-calibration.ts';
import type { ArtifactRoundSlice } from '../../../../shared/records/artifact.ts';

const marginUnits = 300;

type Positions = Pick<ArtifactRoundSlice, 'ticks'>;

const known = new WeakMap<Positions, RadarCalibration>();

/** For a map without a radar: a square around everywhere the players were. */
export function fallbackCalibration(round: Positions): RadarCalibration {
  let calibration = known.get(round);
  if (!calibration) known.set(round, (calibration = squareAround(round)));
  return calibration;
}

function squareAround({ ticks }: Positions): RadarCalibration {
  const span = (column: Iterable<number>) => {
    let [low, high] = [Infinity, -Infinity];
    for (const value of column) {
      if (!Number.isFinite(value)) continue;
      low = Math.min(low, value);
      high = Math.max(high, value);
    }
    return { low, high };
  };
  const x = span(ticks.x);
  const y = span(ticks.y);
  // The longer axis sets the side: x from -1000 to 1000 and y from 0 to 500 give 2000 + 600 =
  // 2600, posX -1300 and posY 1550.
  const side = Math.max(x.high - x.low, y.high - y.low) + 2 * marginUnits;
  // Without a finite position the side is -Infinity, and a square around world (0, 0) is used.
  if (!Number.isFinite(side)) return { posX: -512, posY: 512, scale: 1, levels: [], splitZ: null };
  return {
    posX: (x.low + x.high) / 2 - side / 2,
    posY: (y.low + y.high) / 2 + side / 2,
    scale: Math.max(side / 1024, 0.5),
    levels: [],
    splitZ: null,
  };
}

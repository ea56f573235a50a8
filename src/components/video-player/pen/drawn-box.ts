import { radarSizePx } from '../../../shared/maps/radar-calibration.ts';
import type { ReplayBoard } from '../minimap/replay-board.ts';
import type { DrawSpace } from '../view/player-bridge.ts';
import type { Box } from './paint-strokes.ts';

/** Where the board's whole map lies in the window, however it is moved and zoomed. */
export function mapBox(board: ReplayBoard | null): Box | undefined {
  const { mapPlace, canvas } = board ?? {};
  if (!mapPlace || !canvas) return undefined;
  const area = canvas.getBoundingClientRect();
  const ratio = canvas.width / area.width;
  const side = (mapPlace.scale * radarSizePx) / ratio;
  return { left: area.left + mapPlace.left / ratio, top: area.top + mapPlace.top / ratio, width: side, height: side };
}

/** What the points of a space are fractions of. */
export function drawnBox(space: DrawSpace, layer: Element, board: ReplayBoard | null): Box | undefined {
  if (space === 'board') return mapBox(board);
  if (space === 'stage') return undefined;
  const picture = layer.closest('[data-picture-stage]')?.querySelector('[data-picture-box]');
  if (!picture) return undefined;
  const { left, top, width, height } = picture.getBoundingClientRect();
  return { left, top, width, height };
}

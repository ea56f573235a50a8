import { radarSizePx } from '../../../shared/maps/radar-calibration.ts';
import type { ReplayBoard } from '../minimap/replay-board.ts';
import type { DrawSpace } from '../view/player-bridge.ts';
import type { Box } from './paint-strokes.ts';

/** Where the board's whole map lies in the window, however it is moved and zoomed. */
export function mapBox(board: ReplayBoard | null): Box | undefined {
  const { painted, canvas } = board ?? {};
  if (!painted || !canvas) return undefined;
  const area = canvas.getBoundingClientRect();
  const ratio = canvas.width / area.width;
  const side = (painted.scale * radarSizePx) / ratio;
  return { left: area.left + painted.left / ratio, top: area.top + painted.top / ratio, width: side, height: side };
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

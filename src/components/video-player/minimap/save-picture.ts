/*
 * Copies the board's canvas, adds a legend when a round has been painted, and sends the copy as
 * PNG bytes with the video's path to be stored. Both an answer without success and a thrown error
 * end in the same error notice, so callers needn't catch anything.
 */
import { messageOf } from '../../../shared/error-message.ts';
import { mapDisplayName } from '../../../shared/maps/map-names.ts';
import { roundLabel } from '../../../shared/replay/match-rounds.ts';
import { client } from '../../app/rpc/procedures.ts';
import { notices } from '../../notices/notices.ts';
import { drawLegend } from './labels/canvas-legend.ts';
import type { ReplayBoard } from './replay-board.ts';

const key = 'board-picture';
const legendPx = 13;

/** What the board shows now. Whoever sees it elsewhere has no page around it, so it tells the match and its colours. */
async function pictureOf({ canvas, painted }: ReplayBoard) {
  // The legend goes on a copy, so the board on screen never shows it.
  const picture = new OffscreenCanvas(canvas.width, canvas.height);
  const ctx = picture.getContext('2d')!;
  ctx.drawImage(canvas, 0, 0);
  // Before the first paint there are no colours or round to name, and the bare canvas is saved.
  if (painted) {
    const { palette } = painted;
    const { mapName, round } = painted.round.data;
    const sides = [
      { label: 'Counter-terrorists', color: palette.ct },
      { label: 'Terrorists', color: palette.t },
    ];
    // The legend grows with the screen's pixel ratio: 13 becomes 26 at a ratio of 2.
    const size = legendPx * (window.devicePixelRatio || 1);
    drawLegend(ctx, sides, size, palette, `${mapDisplayName(mapName)} · ${roundLabel(round.round)}`);
  }
  const png = await picture.convertToBlob({ type: 'image/png' });
  return new Uint8Array(await png.arrayBuffer());
}

/** Keeps a picture of the board beside the clips. */
export async function savePicture(board: ReplayBoard, videoPath: string) {
  const failed = (rawError: string) =>
    notices.error("Couldn't save the picture", { key, detail: 'Try again.', rawError });
  try {
    const data = await pictureOf(board);
    const saved = await client.maps.saveBoardPicture.mutate({ videoPath, data });
    if (!saved.success) failed(saved.error);
    else {
      const action = { type: 'reveal', label: 'Show in folder', path: saved.imagePath } as const;
      notices.success('Saved the picture', { key, action });
    }
  } catch (error) {
    failed(messageOf(error));
  }
}

import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Film } from '../recording.ts';
import { FirstPerson } from './first-person.ts';
import { type PlayedMatch, tickrate } from './played-match.ts';
import { statusText } from './status-text.ts';
import { soundOf, tickBlocks } from './to-video.ts';

const framesPerSecond = 30;
/** Of the row of blocks: just enough to outlive the encoder. */
const rowHeight = 2;
/** Where in the height of the picture the row is read. */
export const filmedTickRow = 1 / 360;

/**
 * A match as its player sees it, with so many seconds before it in the menu. Each frame carries its tick in a thin row
 * on top.
 */
export function filmOf(played: PlayedMatch, secondsBefore: number): Film {
  const view = new FirstPerson(played);
  const { width, height, pixels } = view;
  const fromTick = -secondsBefore * tickrate;
  const folder = mkdtempSync(join(tmpdir(), 'tolvanex-film-'));
  const status = join(folder, 'status.ass');
  writeFileSync(status, statusText(played, fromTick));

  function* frames() {
    try {
      for (let frame = 0; ; frame++) {
        // A frame shows the last tick that has begun; the small part beats the rounding of its time.
        const tick = Math.floor(fromTick + (frame * tickrate) / framesPerSecond + 0.001);
        if (tick >= 0 && tick < played.ticks) {
          view.draw(tick);
          burnTick(tick);
        } else pixels.fill(24);
        yield Buffer.from(pixels);
      }
    } finally {
      rmSync(folder, { recursive: true });
    }
  }
  function burnTick(tick: number) {
    const blocks = tickBlocks(tick);
    for (let i = 0; i < width * rowHeight; i++) {
      const isWhite = blocks[Math.floor(((i % width) * blocks.length) / width)];
      pixels.fill(isWhite ? 255 : 0, i * 3, i * 3 + 3);
    }
  }
  return {
    width,
    height,
    framesPerSecond,
    frames: frames(),
    // The colon of a Windows drive would end the file's name.
    filters: `scale=1280:720,subtitles='${status.replaceAll('\\', '/').replace(':', '\\:')}'`,
    sound: soundOf(played, fromTick, 3600),
  };
}

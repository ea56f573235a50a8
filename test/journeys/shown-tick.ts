import type { Page } from 'playwright-core';
import { readBurnedTick } from '../pretend/match-maker/to-video.ts';

/** The tick that the recording on screen shows. `row`: where in the picture's height its blocks are. */
export async function shownTick(page: Page, row: number): Promise<number | undefined> {
  const line = await page.evaluate((share) => {
    const video = document.querySelector('video');
    if (!video || video.seeking || video.readyState < 2) return undefined;
    const { videoWidth: width, videoHeight: height } = video;
    const canvas = new OffscreenCanvas(width, 1);
    const context = canvas.getContext('2d')!;
    context.drawImage(video, 0, Math.floor(height * share), width, 1, 0, 0, width, 1);
    return { width, height: 1, data: Array.from(context.getImageData(0, 0, width, 1).data) };
  }, row);
  return line && readBurnedTick(line);
}

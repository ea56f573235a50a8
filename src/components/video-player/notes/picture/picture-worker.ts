/*
 * Composes one picture for each message and posts it back under the request's id; a failure is
 * logged and answered with null, so that the asker still gets an answer.
 */
import { composePicture, type CompositionJob } from './compose-picture.ts';

export type PictureRequest = { id: number; job: CompositionJob };
export type PictureAnswer = { id: number; picture: Awaited<ReturnType<typeof composePicture>> };

async function answer({ id, job }: PictureRequest) {
  const picture = await composePicture(job).catch((error: unknown) => {
    console.warn('A picture could not be made:', error);
    return null;
  });
  // Buffers are moved, not copied; undefined can't be transferred, so a missing one is dropped.
  const bytes = [picture?.image.buffer, picture?.thumb?.buffer].filter((buffer) => buffer !== undefined);
  postMessage({ id, picture } satisfies PictureAnswer, { transfer: bytes });
}

addEventListener('message', ({ data }: MessageEvent<PictureRequest>) => void answer(data));

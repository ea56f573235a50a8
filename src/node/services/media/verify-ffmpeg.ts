/*
 * Runs the tool once with `-version` and turns a failure into a result instead of a rejection.
 */
import { messageOf } from '../../../shared/error-message.ts';
import { runFfmpeg } from './run-ffmpeg.ts';

type Verified = { success: true; path: string } | { success: false; error: string };

/** Whether FFmpeg is there and runs. */
export async function verifyFfmpeg(ffmpegPath: () => string): Promise<Verified> {
  try {
    // Inside the try, so a getter that throws is reported too.
    const path = ffmpegPath();
    await runFfmpeg(path, { args: ['-version'], timeoutMs: 10_000 });
    return { success: true, path };
  } catch (error) {
    return { success: false, error: messageOf(error) };
  }
}

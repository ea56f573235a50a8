/*
 * Writes the bytes of a picture into the output folder and answers with its path or with an error
 * text. Failures to write are logged and returned, not thrown, so callers must look at success.
 */
import { basename, extname, join } from 'node:path';
import { messageOf } from '../../../shared/error-message.ts';
import type { AppLog } from '../logging/app-log.ts';
import { writeFileSafely } from '../storage/files/write-file.ts';

type BoardPicture = {
  /** A PNG. */
  data: Uint8Array;
  outputDir: string;
  /** The match it shows. */
  sourcePath: string;
};

export type SavedPicture = { success: true; imagePath: string } | { success: false; error: string };

type Needs = { now(): number; log: Pick<AppLog, 'info' | 'error'> };

/** Keeps a picture of the 2D board as a file, named by match and time. */
export async function saveBoardPicture(
  { data, outputDir, sourcePath }: BoardPicture,
  { now, log }: Needs,
): Promise<SavedPicture> {
  // Answered before anything is written, so no empty file is left behind; this case isn't logged.
  if (!data.length) return { success: false, error: 'The board capture came back empty' };
  // /matches/Nuke #2 100%.mkv at 1700 gives Nuke #2 100%_board_1700.png.
  const name = basename(sourcePath, extname(sourcePath));
  const imagePath = join(outputDir, `${name}_board_${now()}.png`);
  try {
    await writeFileSafely(imagePath, data);
    log.info(`[Board Capture] Saved ${imagePath}`);
    return { success: true, imagePath };
  } catch (error) {
    log.error('Failed to save board capture:', error);
    return { success: false, error: messageOf(error) };
  }
}

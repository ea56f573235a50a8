import { rm, stat, writeFile } from 'node:fs/promises';
import { sidecarPathOf } from '../../../../shared/media-paths.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import type { ConvertTo2DOutcome } from '../../../../shared/records/video-jobs.ts';
import type { AppEvents } from '../../../app-events.ts';
import type { AppLog } from '../../logging/app-log.ts';
import type { createStripToAudio } from '../../media/strip-to-audio.ts';
import { isBusyError } from '../../storage/files/busy-file.ts';
import { isThere } from '../../storage/files/is-there.ts';
import { rewriteFileInPlace } from '../../storage/files/rewrite-file.ts';
import { bytesPerGB } from '../../storage/files/size-of.ts';
import { readJson, updateJsonLocked } from '../../storage/files/update-json.ts';
import type { HeldFiles } from '../file-holds.ts';
import { leftMarked } from '../left-files.ts';

export type ConvertNeeds = {
  isOurs(videoPath: string): boolean;
  stripToAudio: ReturnType<typeof createStripToAudio>;
  /** Writes a video without picture and sound that lasts as long as its match. */
  makeSilentTimeline(path: string, seconds: number, signal?: AbortSignal): Promise<unknown>;
  durationOf(videoPath: string): Promise<number>;
  hasSound(videoPath: string): Promise<boolean>;
  hasPicture(videoPath: string): Promise<boolean>;
  /** Whether another player's view is being rendered into this video. */
  isRendering(videoPath: string): boolean;
  holds: HeldFiles;
  appEvents: AppEvents;
  log: AppLog;
};

type Options = {
  callbacks: Parameters<ConvertNeeds['stripToAudio']>[1];
  signal: AbortSignal;
  /** Asked again at the last moment: the work may have waited for long. */
  isWanted(): boolean;
};

/** Ends the name of a mark beside the video, from its replacement until its record tells of it. */
const replacing = '.shrinking';

/** The message is for the user; the cause tells what went wrong. */
export class ConvertError extends Error {
  override name = 'ConvertError';
}

/** Only the replay from above is left to watch, with or without a sound. */
export const is2D = ({
  audioOnly,
  demoOnly,
  povRender,
}: Pick<Sidecar, 'audioOnly' | 'demoOnly'> & { povRender?: unknown }) =>
  audioOnly === true || (demoOnly === true && !povRender);

/** Drops the picture of a match, and keeps its sound, its notes and its replay. */
export async function convertTo2D(
  needs: ConvertNeeds,
  videoPath: string,
  { callbacks, signal, isWanted }: Options,
): Promise<ConvertTo2DOutcome> {
  const { holds, appEvents, log } = needs;
  const sidecar = needs.isOurs(videoPath) ? await readRecord(videoPath) : null;
  const before = await stat(videoPath).catch(() => null);
  if (!sidecar || !before) throw new ConvertError('The match was deleted first.');
  if (is2D(sidecar)) return { outcome: 'already-2d' };
  if (needs.isRendering(videoPath)) {
    throw new ConvertError("It's rendering right now. Convert it once the render's done, or cancel the render.");
  }

  let keepsAudio = false;
  let release = () => {};
  const onReplacing = async () => {
    if (!isWanted()) throw new ConvertError('The match is to stay as it is.');
    await writeFile(`${videoPath}${replacing}`, '');
    // The window may play the match until the very moment.
    release = holds.hold(videoPath);
    await holds.closed(videoPath);
  };
  try {
    keepsAudio = !sidecar.demoOnly && (await needs.hasSound(videoPath));
    if (keepsAudio) await needs.stripToAudio(videoPath, { ...callbacks, onReplacing }, { signal });
    else {
      const seconds = await needs.durationOf(videoPath);
      if (!(seconds > 0)) throw new Error(`${videoPath} has no length to give its silent timeline`);
      await rewriteFileInPlace(videoPath, '.striptmp', async (path) => {
        await needs.makeSilentTimeline(path, seconds, signal);
        await onReplacing();
      });
    }
  } catch (cause) {
    if (cause instanceof ConvertError) throw cause;
    if (!(await isThere(videoPath))) throw new ConvertError('The match was deleted first.', { cause });
    log.warn(`Convert to 2D: ${videoPath} failed:`, cause);
    const message = isBusyError(cause)
      ? 'Another app has it open. Close it there and try again.'
      : "The 2D file couldn't be written. The original is untouched.";
    throw new ConvertError(message, { cause });
  } finally {
    release();
  }

  const size = (await stat(videoPath).catch(() => null))?.size ?? 0;
  await markAs2D(videoPath).catch((error) => log.warn(`Convert to 2D: failed to mark ${videoPath} audio-only:`, error));
  appEvents.emit('videoListUpdated');

  const [fromGB, toMB] = [before.size / bytesPerGB, size / 1024 ** 2];
  log.info(`Convert to 2D: ${videoPath} (${fromGB.toFixed(2)}GB -> ${toMB.toFixed(1)}MB)`);
  return { outcome: 'converted', freedBytes: Math.max(0, before.size - size), keptAudio: keepsAudio };
}

async function readRecord(videoPath: string): Promise<Sidecar | null> {
  try {
    return await readJson<Sidecar>(sidecarPathOf(videoPath));
  } catch (cause) {
    throw new ConvertError("This match's file is damaged. The video is untouched.", { cause });
  }
}

/** Puts the records of matches right that lost their picture just before the app was killed. */
export async function finishCutOffConversions({ hasPicture, appEvents, log }: ConvertNeeds, library: string) {
  for (const videoPath of await leftMarked(library, replacing)) {
    try {
      if ((await isThere(videoPath)) && !(await hasPicture(videoPath))) {
        await markAs2D(videoPath);
        log.info(`Convert to 2D: finished ${videoPath}, which was cut off`);
        appEvents.emit('videoListUpdated');
      }
      await rm(`${videoPath}${replacing}`, { force: true });
    } catch (error) {
      log.warn(`Convert to 2D: couldn't tell whether ${videoPath} has lost its picture:`, error);
    }
  }
}

/** Lets the record of a match tell that its picture is gone. */
async function markAs2D(videoPath: string) {
  await updateJsonLocked<Sidecar>(sidecarPathOf(videoPath), (current) => {
    if (!current) return null;
    const { povRender: _gone, ...rest } = current;
    return current.demoOnly ? rest : { ...rest, audioOnly: true };
  });
  await rm(`${videoPath}${replacing}`, { force: true });
}

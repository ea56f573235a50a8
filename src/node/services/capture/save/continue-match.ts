/*
 * Joins a newly saved video to the earlier match that it continues, so that one video and one
 * sidecar are left. The work runs in a fixed order: find the match, report it, extend the video,
 * merge the sidecar, then delete the new files. `endMs`, the earlier video's end before the join,
 * ties the steps together: the video step uses it to see whether the join is done, and the sidecar
 * step to tell old entries from added ones. That is what lets a repeated call pick up where
 * another was cut off.
 */
import { rm } from 'node:fs/promises';
import { basename, dirname } from 'node:path';
import { sidecarPathOf } from '../../../../shared/media-paths.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import { probeMedia } from '../../media/probe-media.ts';
import { retryWhileBusy } from '../../storage/files/busy-file.ts';
import { rewriteFileInPlace } from '../../storage/files/rewrite-file.ts';
import { readJson, updateJsonLocked } from '../../storage/files/update-json.ts';
import { findContinuation } from '../recovery/find-continuation.ts';
import { joinVideos } from './join-videos.ts';
import { hasRoomFor } from './target-folder.ts';
import { onVideoClock } from './video-clock.ts';
import type { WriteNeeds } from './write-video.ts';

/** The match that a save goes on with, and the wall-clock ms at which its video ended until then. */
export type EarlierMatch = { videoPath: string; endMs: number };

export type ContinueNeeds = WriteNeeds & {
  /** Asks the window to let go of a video; answers the end of that. */
  holdVideo(videoPath: string): () => void;
};

type Options = {
  needs: ContinueNeeds;
  /** Cuts the save off. */
  signal: AbortSignal;
  /** What a try that was cut off has found. */
  known: EarlierMatch | undefined;
  /** Called before anything changes. */
  onFound(earlier: EarlierMatch): Promise<unknown>;
};

/**
 * Adds a new video to the match that it goes on with, if there is one. Answers the video that shows it then.
 * Whatever cuts this off, the next call finishes it.
 */
export async function continueIfEarlier(newVideoPath: string, options: Options): Promise<string> {
  const { needs, signal, known, onFound } = options;
  const added = await readJson<Sidecar>(sidecarPathOf(newVideoPath));
  if (!added?.metadata?.mapName || !added.videoStartTime || added.events.length === 0) return newVideoPath;
  let earlier = known;
  try {
    earlier ??= await findEarlier(newVideoPath, added, needs);
    if (!earlier) return newVideoPath;
    // Awaited before the join because `endMs` comes from the video's length: once the video has
    // grown, probing it would give a later end.
    if (!known) await onFound(earlier);
    await extendVideo(earlier, newVideoPath, options);
  } catch (error) {
    // An abort goes up to the caller so that a later call can finish the work. Any other error up
    // to here leaves the new video as a match of its own.
    if (signal.aborted) throw error;
    needs.log.warn(`${basename(newVideoPath)} stays a match of its own:`, error);
    return newVideoPath;
  }
  // Outside the `try` on purpose: the earlier video already holds both parts, so a failure here
  // must reject and not pass the new video off as separate.
  await extendSidecar(earlier, added);
  for (const path of [sidecarPathOf(newVideoPath), newVideoPath]) {
    await retryWhileBusy(() => rm(path, { force: true }));
  }
  needs.log.info(`${basename(newVideoPath)} is part of ${basename(earlier.videoPath)} now`);
  return earlier.videoPath;
}

async function findEarlier(
  newVideoPath: string,
  { metadata, videoStartTime = 0, events, audioOnly = false, matchContext }: Sidecar,
  { ffmpegPath, log }: WriteNeeds,
): Promise<EarlierMatch | undefined> {
  const found = await findContinuation({
    outputDir: dirname(newVideoPath),
    excludeVideoPath: newVideoPath,
    mapName: metadata?.mapName ?? '',
    gameMode: metadata?.gameMode,
    newEvents: events,
    newVideoStartTime: videoStartTime,
    log,
  });
  if (!found) return undefined;
  const { videoPath, data } = found;
  const [before, after] = await Promise.all([videoPath, newVideoPath].map((path) => probeMedia(ffmpegPath(), path)));
  // The two files are to become one, so codec and resolution must agree, as must the kind of
  // recording and the player whose view it shows.
  const isSameKind =
    before?.videoCodec === after?.videoCodec &&
    before?.resolution === after?.resolution &&
    (data.audioOnly ?? false) === audioOnly &&
    data.matchContext?.povPlayerSteamId === matchContext?.povPlayerSteamId;
  if (!before || !isSameKind) {
    log.info(`${basename(newVideoPath)} is of another kind than ${basename(videoPath)} and stays a match of its own`);
    return undefined;
  }
  // A start of 1767000000000 and a length of 1800.5 s give 1767001800500.
  return { videoPath, endMs: (data.videoStartTime ?? 0) + Math.round(before.durationSeconds * 1000) };
}

async function extendVideo({ videoPath, endMs }: EarlierMatch, newVideoPath: string, { needs, signal }: Options) {
  const { ffmpegPath } = needs;
  const [before, after] = await Promise.all([videoPath, newVideoPath].map((path) => probeMedia(ffmpegPath(), path)));
  const startMs = (await readJson<Sidecar>(sidecarPathOf(videoPath)))?.videoStartTime ?? 0;
  const [beforeSec, afterSec] = [before?.durationSeconds ?? 0, after?.durationSeconds ?? 0];
  // The second of slack absorbs small differences in the measured length. For a start of 0 and an
  // `endMs` of 60000, a 60 s video is still to be joined, while one of 90 s has been.
  const isDone = startMs + beforeSec * 1000 > endMs + 1000;
  if (isDone) return;
  const parts = [videoPath, newVideoPath];
  if (!(await hasRoomFor(parts, dirname(videoPath)))) throw new Error('The drive has no room to join it');
  // Does nothing until the joined file is written, because the video is held only from then on.
  // The `finally` below lets go of it on failure too.
  let release = () => {};
  try {
    await rewriteFileInPlace(videoPath, '.saving', async (outputFile) => {
      await joinVideos(needs, { outputFile, totalSec: beforeSec + afterSec, signal }, parts, `${outputFile}.parts`);
      // The player may be watching how the match began.
      release = needs.holdVideo(videoPath);
    });
  } finally {
    release();
  }
}

/** A second call changes nothing more. */
async function extendSidecar({ videoPath, endMs }: EarlierMatch, added: Sidecar) {
  // The wall-clock gap between the videos, which the joined video doesn't show. If the first ends
  // at 1000000 and the second starts at 1090000, 90000 is lost and a wall time of 1095000 becomes
  // 1005000.
  const lostMs = (added.videoStartTime ?? endMs) - endMs;
  const { events, roundCalibration } = onVideoClock(added, (wallMs) => wallMs - lostMs);
  const addedCuts = (added.videoCuts ?? []).map((cut) => ({ ...cut, atMs: cut.atMs - lostMs }));
  const isWritten = await updateJsonLocked<Sidecar>(sidecarPathOf(videoPath), (current) => {
    if (!current?.metadata || !added.metadata) return null;
    // Cuts from `endMs` on come from an earlier call and are built again, as are the events below,
    // so a repeat adds nothing twice. If the remaining cuts already lost 20000 of a total of
    // 90000, the new cut records 70000.
    const earlierCuts = (current.videoCuts ?? []).filter(({ atMs }) => atMs < endMs);
    // The video's clock was behind by these already.
    const lostHereMs = earlierCuts.reduce((left, cut) => left - cut.lostMs, lostMs);
    // The metadata is that of the newer part, but the id stays, so the match keeps its identity.
    return {
      ...current,
      metadata: { ...added.metadata, id: current.metadata.id },
      events: [
        ...current.events.filter(({ timestamp }) => timestamp < endMs),
        ...events.filter(({ timestamp }) => timestamp >= endMs),
      ],
      roundCalibration: { ...current.roundCalibration, ...roundCalibration },
      videoCuts: [...earlierCuts, ...(lostHereMs > 0 ? [{ atMs: endMs, lostMs: lostHereMs }] : []), ...addedCuts],
    };
  });
  if (!isWritten) throw new Error(`${basename(videoPath)} has lost its sidecar`);
}

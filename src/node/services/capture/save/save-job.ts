import { rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { AppLog } from '../../logging/app-log.ts';
import { probeMedia } from '../../media/probe-media.ts';
import { flushFile } from '../../storage/files/write-file.ts';
import { waitForMatchEnd } from '../recording/match-chunks.ts';
import { snapshotFromFolder } from './chunk-snapshot.ts';
import { type ContinueNeeds, continueIfEarlier } from './continue-match.ts';
import {
  type ExtractionJob,
  partsOf,
  type RecordedPart,
  removeExtractionJob,
  writeExtractionJob,
} from './extraction-job.ts';
import { joinVideos } from './join-videos.ts';
import { type PinnedPart, pinPart } from './pin-part.ts';
import { hasPicture, saveMatchVideo } from './save-match-video.ts';
import type { Step } from './save-progress.ts';
import { canWriteIn, hasRoomFor, isDriveFull } from './target-folder.ts';

export type JobNeeds = ContinueNeeds & {
  heldMatches: string;
  pendingSaves: string;
};

/** One save under way. Its record on disk is always ahead of what is done with it. */
export class SaveJob {
  job: ExtractionJob;
  private readonly signal: AbortSignal;
  private readonly needs: JobNeeds;

  constructor(needs: JobNeeds, job: ExtractionJob, signal: AbortSignal) {
    this.needs = needs;
    this.job = job;
    this.signal = signal;
  }

  get totalSec() {
    const { gameStartTime, gameEndTime } = this.job.session;
    return (gameEndTime - gameStartTime) / 1000;
  }

  async change(changes: Partial<ExtractionJob>) {
    this.job = { ...this.job, ...changes };
    // A save that can't be noted, on a full drive perhaps, goes on all the same.
    await writeExtractionJob(this.needs.pendingSaves, this.job).catch((error) =>
      this.needs.log.error("Couldn't note a save under way:", error),
    );
  }

  /** Writes the video where there is a place for it. Answers whether it holds sound only. */
  async writeVideo(): Promise<boolean> {
    const parts = await this.pin();
    const chunks = parts.flatMap(({ snapshot }) => snapshot.chunks);
    let audioOnly = this.job.audioOnly || !parts.every(({ snapshot }) => hasPicture(snapshot));
    for (;;) {
      if (!this.job.held && !(await canWriteIn(this.job.targetDir))) await this.hold();
      const { targetDir, outputFile } = this.job;
      if (!audioOnly && !(await hasRoomFor(chunks, targetDir))) {
        this.log.warn(`${targetDir} has no room for the picture of ${basename(outputFile)}, saving its sound only`);
        audioOnly = true;
      }
      try {
        await this.copy(parts, audioOnly);
        return audioOnly;
      } catch (error) {
        if (this.signal.aborted) throw error;
        if (!audioOnly && isDriveFull(error)) audioOnly = true;
        else if (this.job.held || (await canWriteIn(targetDir))) throw error;
      }
    }
  }

  /** Answers the video that shows the match: its own, or that of the match it goes on with. */
  async continueEarlier(): Promise<string> {
    const { needs, signal } = this;
    const { outputFile, continues, isWhole } = this.job;
    if (isWhole) return outputFile;
    const onFound = (earlier: ExtractionJob['continues']) => this.change({ continues: earlier });
    return continueIfEarlier(outputFile, { needs, signal, known: continues, onFound });
  }

  /** The record first: without its chunks the job would write a broken video over a whole one. */
  async forget() {
    const { id, snapshotPath, outputFile } = this.job;
    // Until the video is safe from a power cut, its chunks stay.
    await flushFile(outputFile).catch(() => {});
    await removeExtractionJob(this.needs.pendingSaves, id);
    for (const path of [snapshotPath, ...partsOf(this.job).map(({ stagingDir }) => stagingDir)]) {
      await rm(path, { recursive: true, force: true }).catch((error) =>
        this.log.warn(`Couldn't remove ${path}:`, error),
      );
    }
  }

  private get log(): AppLog {
    return this.needs.log;
  }

  private async pin(): Promise<PinnedPart[]> {
    const known = partsOf(this.job);
    if (!this.job.pinning) {
      const kept = await Promise.all(
        known.map(async (part) => ({ part, snapshot: await snapshotFromFolder(part.stagingDir) })),
      );
      const parts = kept.flatMap(({ part, snapshot }) => (snapshot ? [{ ...part, snapshot }] : []));
      if (parts.length === known.length) return parts;
    }
    const { session, videoStartTime } = this.job;
    const last = known.at(-1);
    if (last) await waitForMatchEnd(last.videoFolder, session.gameEndTime);
    const found = (await Promise.all(known.map((part) => pinPart(part, session, this.log)))).flatMap(
      (part) => part ?? [],
    );
    // A recording of which Steam has left only some sound must not cost the others their picture.
    const shown = found.filter(({ snapshot }) => hasPicture(snapshot));
    const pinned = shown.length > 0 ? shown : found;
    if (pinned.length === 0) throw new Error('No chunks to process');
    await this.change({
      parts: pinned.map(({ snapshot: _snapshot, ...part }) => part),
      videoStartTime: pinned[0]?.startMs ?? videoStartTime,
      pinning: pinned.every(({ snapshot }) => snapshot.dir) ? undefined : true,
    });
    return pinned;
  }

  private async copy(parts: readonly PinnedPart[], audioOnly: boolean) {
    const { needs, signal, totalSec } = this;
    const { outputFile } = this.job;
    const [first] = parts;
    if (parts.length === 1 && first) return this.copyPart(first, outputFile, audioOnly);
    const videos: string[] = [];
    const timed: RecordedPart[] = [];
    const count = parts.length + 1;
    try {
      for (const [i, part] of parts.entries()) {
        videos.push(`${outputFile}.part${i + 1}.saving`);
        await this.copyPart(part, videos.at(-1) as string, audioOnly, { number: i + 1, count });
        const { snapshot: _snapshot, startMs = 0, ...recorded } = part;
        const { durationSeconds } = await probeMedia(needs.ffmpegPath(), videos.at(-1) as string);
        // The last chunk of a recording that broke off is shorter than the others.
        timed.push({ ...recorded, startMs, endMs: Math.round(startMs + durationSeconds * 1000) });
      }
      const run = { outputFile, totalSec, step: { number: count, count }, signal };
      await joinVideos(needs, run, videos, `${outputFile}.parts.saving`);
      await this.change({ parts: timed });
    } finally {
      // What a virus scanner still holds goes at the next start.
      await Promise.all(videos.map((path) => rm(path, { force: true }).catch(() => {})));
    }
  }

  private async copyPart(
    { snapshot, videoFolder, startMs, endMs }: PinnedPart,
    outputFile: string,
    audioOnly: boolean,
    step?: Step,
  ) {
    const { needs, signal } = this;
    const totalSec = startMs && endMs ? (endMs - startMs) / 1000 : this.totalSec;
    await saveMatchVideo(needs, { snapshot, clipFolder: videoFolder, outputFile, audioOnly, totalSec, step, signal });
  }

  /** The library can't be written, a removed drive perhaps: the match waits elsewhere until it can. */
  private async hold() {
    const { heldMatches } = this.needs;
    const { targetDir, outputFile } = this.job;
    this.log.warn(`FFmpeg couldn't open its output in ${targetDir}, saving this match to ${heldMatches} instead`);
    await this.change({ targetDir: heldMatches, outputFile: join(heldMatches, basename(outputFile)), held: true });
    await canWriteIn(heldMatches);
  }
}

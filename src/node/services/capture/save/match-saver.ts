import { randomUUID } from 'node:crypto';
import { open, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { GameMode, Side } from '../../../../shared/records/basics.ts';
import type { AppEvents } from '../../../app-events.ts';
import { listMatchChunks, waitForMatchEnd } from '../recording/match-chunks.ts';
import { mostAttempts, mostFailures } from '../tuning.ts';
import { type ChunkSnapshot, snapshotFolderFor, snapshotFromFolder } from './chunk-snapshot.ts';
import { type ExtractionJob, loadExtractionJobs, removeExtractionJob, writeExtractionJob } from './extraction-job.ts';
import { freeMatchName, matchFileName } from './match-file-name.ts';
import { writeMatchSidecar } from './match-sidecar.ts';
import { pinMatch } from './pin-match.ts';
import { type CopyNeeds, hasPicture, removeUnfinished, saveMatchVideo } from './save-match-video.ts';
import { SavesInFlight } from './saves-in-flight.ts';
import { canWriteIn, hasRoomFor, isDriveFull } from './target-folder.ts';

/** A match as detection knows it when it ends. Times in wall-clock ms. */
export type EndedMatch = {
  gameStartTime: number;
  gameEndTime: number;
  map: string | null;
  gameMode: GameMode | null;
  ctScore: number;
  tScore: number;
  playerTeam: Side | null;
  playerSteamId: string | null;
};

export type SaveOutcome = { ok: true; videoPath: string } | { ok: false; error: unknown };

type Needs = CopyNeeds & {
  appEvents: AppEvents;
  now(): number;
  /** The library as the settings have it now. */
  library(): string;
  heldMatches: string;
  pendingSaves: string;
  /** The clip folder that shows the time from start to end; rejects with the reason when there is none. */
  findRecording(match: EndedMatch): Promise<string>;
  /** Adds to the file of live events what only Steam's timeline knows. */
  reconcileEvents(eventsPath: string, job: ExtractionJob): Promise<unknown>;
  onFailed(match: Pick<EndedMatch, 'map' | 'gameEndTime'>, id: string, error: unknown): void;
};

/** Turns ended matches into library videos, whatever happens in between. */
export class MatchSaver {
  readonly inFlight: SavesInFlight;
  private readonly running = new Map<string, ExtractionJob>();
  private readonly quitting = new AbortController();
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
    this.inFlight = new SavesInFlight(needs.progress);
  }

  /** Cuts running saves off; the next launch finishes them. */
  stop() {
    this.quitting.abort(new Error('The app is quitting'));
  }

  /** Saves a match that has just ended. `eventsPath` is the file of its live events. */
  save(match: EndedMatch, eventsPath: string): Promise<SaveOutcome> {
    const id = randomUUID();
    return this.inFlight.during(async (inFlight) => {
      inFlight.totalSec = (match.gameEndTime - match.gameStartTime) / 1000;
      try {
        const clipFolder = await this.needs.findRecording(match);
        return await this.attempt(await this.createJob(id, match, eventsPath, clipFolder));
      } catch (error) {
        this.needs.onFailed(match, id, error);
        return { ok: false, error };
      }
    });
  }

  /** The folders of pinned chunks that saves still need. Rejects when nobody can tell. */
  async neededSnapshots(): Promise<string[]> {
    const jobs = await loadExtractionJobs(this.needs.pendingSaves);
    return jobs.map(({ stagingDir }) => stagingDir);
  }

  /** Finishes what the last exit cut off, and tries again what has failed. */
  async finishPendingSaves() {
    const { pendingSaves, log } = this.needs;
    for (const found of await loadExtractionJobs(pendingSaves)) {
      if (this.quitting.signal.aborted) return;
      if (this.running.has(found.id)) continue;
      const job = { ...found, attempts: found.attempts + 1 };
      if (job.attempts > mostAttempts || job.failures >= mostFailures) {
        log.error(`Gave up saving ${basename(job.outputFile)} after ${found.attempts} attempt(s)`);
        await this.forget(job);
        continue;
      }
      log.info(`Finishing the save of ${basename(job.outputFile)}, attempt ${job.attempts}`);
      await this.inFlight.during(async (inFlight) => {
        inFlight.totalSec = (job.session.gameEndTime - job.session.gameStartTime) / 1000;
        await this.keep(job);
        return this.attempt(job);
      });
    }
  }

  private async createJob(id: string, match: EndedMatch, eventsPath: string, clipFolder: string) {
    const { library, heldMatches, now } = this.needs;
    const { gameStartTime, gameEndTime, map, gameMode, ctScore, tScore, playerTeam } = match;
    const targetDir = library();
    const claimed = Array.from(this.running.values(), ({ outputFile }) => outputFile);
    const name = await freeMatchName(matchFileName(map, gameStartTime), [targetDir, heldMatches], claimed);
    const job: ExtractionJob = {
      version: 1,
      id,
      createdAt: now(),
      attempts: 1,
      failures: 0,
      session: { gameStartTime, gameEndTime },
      metadata: {
        id,
        mapName: map ?? '',
        gameMode: gameMode ?? undefined,
        ctScore,
        tScore,
        playerTeam: playerTeam ?? undefined,
        timestamp: gameEndTime,
      },
      videoStartTime: 0,
      audioOnly: false,
      snapshotPath: eventsPath,
      stagingDir: snapshotFolderFor(clipFolder, now()),
      videoFolder: clipFolder,
      outputFile: join(targetDir, `${name}.mkv`),
      targetDir,
      pinning: true,
    };
    await this.keep(job);
    return job;
  }

  /** One try at a job that is on disk. */
  private async attempt(job: ExtractionJob): Promise<SaveOutcome> {
    const { log, onFailed } = this.needs;
    this.running.set(job.id, job);
    try {
      return { ok: true, videoPath: await this.run(job) };
    } catch (error) {
      if (this.quitting.signal.aborted) return { ok: false, error };
      log.error(`Saving ${basename(job.outputFile)} failed:`, error);
      await this.change(job.id, { failures: job.failures + 1 });
      onFailed({ map: job.metadata.mapName, gameEndTime: job.session.gameEndTime }, job.id, error);
      return { ok: false, error };
    } finally {
      this.running.delete(job.id);
    }
  }

  private async run(found: ExtractionJob): Promise<string> {
    const { log, appEvents, reconcileEvents } = this.needs;
    const snapshot = (!found.pinning && (await snapshotFromFolder(found.stagingDir))) || (await this.pin(found));
    const audioOnly = await this.writeVideo(found.id, snapshot);
    const job = this.jobOf(found.id);
    await reconcileEvents(job.snapshotPath, job).catch((error) =>
      log.error("Couldn't complete the events from Steam's timeline:", error),
    );
    await writeMatchSidecar(job, audioOnly, log);
    appEvents.emit('matchSaved', { videoPath: job.outputFile, ...job.session });
    appEvents.emit('videoListUpdated');
    // Until it is safe from a power cut the chunks stay, and the job that would use them again.
    await flushFile(job.outputFile);
    await this.forget(job);
    return job.outputFile;
  }

  private async pin(found: ExtractionJob): Promise<ChunkSnapshot> {
    const { log } = this.needs;
    await waitForMatchEnd(found.videoFolder, found.session.gameEndTime);
    const planned = await listMatchChunks(found.videoFolder, found.session, log);
    const { snapshot, videoStartTime } = await pinMatch(found, planned, log);
    await this.change(found.id, {
      videoStartTime,
      plannedStartTime: planned.videoStartTime || found.plannedStartTime,
      pinning: snapshot.dir ? undefined : true,
    });
    return snapshot;
  }

  /** Writes the video where there is a place for it. Answers whether it holds sound only. */
  private async writeVideo(id: string, snapshot: ChunkSnapshot): Promise<boolean> {
    const { log } = this.needs;
    const { signal } = this.quitting;
    let audioOnly = this.jobOf(id).audioOnly || !hasPicture(snapshot);
    for (;;) {
      if (!this.jobOf(id).held && !(await canWriteIn(this.jobOf(id).targetDir))) await this.hold(id);
      const { targetDir, outputFile, videoFolder: clipFolder, session } = this.jobOf(id);
      if (!audioOnly && !(await hasRoomFor(snapshot.chunks, targetDir))) {
        log.warn(`${targetDir} has no room for the picture of ${basename(outputFile)}, saving its sound only`);
        audioOnly = true;
      }
      await removeUnfinished(outputFile);
      const totalSec = (session.gameEndTime - session.gameStartTime) / 1000;
      try {
        await saveMatchVideo(this.needs, { snapshot, clipFolder, outputFile, audioOnly, totalSec, signal });
        return audioOnly;
      } catch (error) {
        if (signal.aborted) throw error;
        if (!audioOnly && isDriveFull(error)) audioOnly = true;
        else if (this.jobOf(id).held || (await canWriteIn(targetDir))) throw error;
      }
    }
  }

  /** The library can't be written, a removed drive perhaps: the match waits elsewhere until it can. */
  private async hold(id: string) {
    const { heldMatches, log } = this.needs;
    const { targetDir, outputFile } = this.jobOf(id);
    log.warn(`FFmpeg couldn't open its output in ${targetDir}, saving this match to ${heldMatches} instead`);
    await this.change(id, { targetDir: heldMatches, outputFile: join(heldMatches, basename(outputFile)), held: true });
    await canWriteIn(heldMatches);
  }

  private jobOf(id: string) {
    return this.running.get(id) as ExtractionJob;
  }

  private async change(id: string, changes: Partial<ExtractionJob>) {
    const job = { ...this.jobOf(id), ...changes };
    this.running.set(id, job);
    await this.keep(job);
  }

  /** A save that can't be noted, on a full drive perhaps, goes on all the same. */
  private async keep(job: ExtractionJob) {
    const { pendingSaves, log } = this.needs;
    await writeExtractionJob(pendingSaves, job).catch((error) => log.error("Couldn't note a save under way:", error));
  }

  /** The job first: without its chunks it would write a broken video over a whole one. */
  private async forget({ id, stagingDir, snapshotPath }: ExtractionJob) {
    const { pendingSaves, log } = this.needs;
    await removeExtractionJob(pendingSaves, id);
    for (const path of [stagingDir, snapshotPath]) {
      await rm(path, { recursive: true, force: true }).catch((error) => log.warn(`Couldn't remove ${path}:`, error));
    }
  }
}

async function flushFile(path: string) {
  await using file = await open(path, 'r+');
  await file.sync();
}

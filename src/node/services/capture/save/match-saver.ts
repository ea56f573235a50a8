import { randomUUID } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { GameMode, Side } from '../../../../shared/records/basics.ts';
import type { AppEvents } from '../../../app-events.ts';
import { isSamePath } from '../../storage/files/compare-paths.ts';
import { isThere } from '../../storage/files/is-there.ts';
import { mostAttempts, mostFailures } from '../tuning.ts';
import { snapshotFolderFor } from './chunk-snapshot.ts';
import { type ExtractionJob, loadExtractionJobs } from './extraction-job.ts';
import { freeMatchName, matchFileName } from './match-file-name.ts';
import { writeMatchSidecar } from './match-sidecar.ts';
import { type JobNeeds, SaveJob } from './save-job.ts';
import { SavesInFlight } from './saves-in-flight.ts';
import { removeUnfinishedVideos } from './write-video.ts';

/** A match as detection knows it when it ends. Times in wall-clock ms. */
export type EndedMatch = {
  gameStartTime: number;
  gameEndTime: number;
  /** When the app was away at its end: the last it saw of it. */
  lastSeenMs?: number;
  map: string | null;
  gameMode: GameMode | null;
  ctScore: number;
  tScore: number;
  playerTeam: Side | null;
  playerSteamId: string | null;
};

export type MatchTimes = Pick<EndedMatch, 'gameStartTime' | 'gameEndTime'> & Pick<ExtractionJob, 'isWhole'>;

/** What to save of Steam's recordings, which may be a little more than the match. */
export type KnownFootage = { startMs: number; endMs: number; clipFolders: string[] };

export type SaveOutcome = { ok: true; videoPath: string } | { ok: false; error: unknown };

export type MatchSaverNeeds = JobNeeds & {
  appEvents: AppEvents;
  now(): number;
  /** The library as the settings have it now. */
  library(): string;
  /** When a match was played of which the app may have missed the beginning or the end. */
  timesOf(match: EndedMatch, eventsPath: string): Promise<MatchTimes>;
  /** The clip folders that show the match, by start; rejects with the reason when there are none. */
  findRecording(match: EndedMatch): Promise<string[]>;
  /** Adds to the file of live events what only Steam's timeline knows. */
  reconcileEvents(eventsPath: string, job: ExtractionJob): Promise<unknown>;
  onSaved(job: ExtractionJob): Promise<unknown>;
  onFailed(match: Pick<EndedMatch, 'map' | 'gameEndTime'>, id: string, error: unknown): void;
};

/** Turns ended matches into library videos, whatever happens in between. */
export class MatchSaver {
  readonly inFlight: SavesInFlight;
  private readonly running = new Map<string, SaveJob>();
  private readonly quitting = new AbortController();
  private readonly needs: MatchSaverNeeds;

  constructor(needs: MatchSaverNeeds) {
    this.needs = needs;
    this.inFlight = new SavesInFlight(needs.progress);
  }

  /** Clears away half videos of earlier launches. Only before any save of this one. */
  async removeUnfinished() {
    const { library, heldMatches } = this.needs;
    await Promise.all([library(), heldMatches].map(removeUnfinishedVideos));
  }

  /** Cuts running saves off; the next launch finishes them. */
  stop() {
    this.quitting.abort(new Error('The app is quitting'));
  }

  /**
   * Saves a match that has just ended. `eventsPath` is the file of its live events, which the save takes over.
   * Never rejects.
   */
  save(seen: EndedMatch, eventsPath: string, known?: KnownFootage): Promise<SaveOutcome> {
    const id = randomUUID();
    return this.inFlight.during(async (inFlight) => {
      const match: EndedMatch & MatchTimes = known
        ? seen
        : { ...seen, ...(await this.needs.timesOf(seen, eventsPath)) };
      inFlight.totalSec = (match.gameEndTime - match.gameStartTime) / 1000;
      try {
        const { gameStartTime: startMs, gameEndTime: endMs } = match;
        const footage = known ?? { startMs, endMs, clipFolders: await this.needs.findRecording(match) };
        const job = await this.planJob(id, match, eventsPath, footage);
        return await this.attempt(job);
      } catch (error) {
        // Nobody comes back for it.
        await rm(eventsPath, { force: true });
        this.needs.onFailed(match, id, error);
        return { ok: false, error };
      }
    });
  }

  /** The saves still to be finished. Rejects when nobody can tell. */
  pendingJobs() {
    return loadExtractionJobs(this.needs.pendingSaves);
  }

  /** Finishes what the last exit cut off, and tries again what has failed. */
  async finishPendingSaves() {
    const { log } = this.needs;
    for (const found of await this.pendingJobs()) {
      if (this.quitting.signal.aborted) return;
      if (this.running.has(found.id)) continue;
      const name = basename(found.outputFile);
      const attempts = found.attempts + 1;
      if (attempts > mostAttempts || found.failures >= mostFailures) {
        log.error(`Gave up saving ${name} after ${found.attempts} attempt(s)`);
        await new SaveJob(this.needs, found, this.quitting.signal).forget();
        continue;
      }
      log.info(`Finishing the save of ${name}, attempt ${attempts}`);
      const job = { ...(await this.inLibrary(found)), attempts };
      await this.inFlight.during((inFlight) => {
        inFlight.totalSec = (found.session.gameEndTime - found.session.gameStartTime) / 1000;
        return this.attempt(job);
      });
    }
  }

  /** Perhaps the user has chosen another library because this one was full. */
  private async inLibrary(job: ExtractionJob): Promise<ExtractionJob> {
    const { held, continues, outputFile } = job;
    const targetDir = this.needs.library();
    if (held || continues || isSamePath(job.targetDir, targetDir) || (await isThere(outputFile))) return job;
    return { ...job, targetDir, outputFile: join(targetDir, basename(outputFile)) };
  }

  private async planJob(
    id: string,
    { gameStartTime, gameEndTime, isWhole, map, gameMode, ctScore, tScore, playerTeam }: EndedMatch & MatchTimes,
    eventsPath: string,
    { startMs, endMs, clipFolders }: KnownFootage,
  ): Promise<ExtractionJob> {
    const { library, heldMatches, now } = this.needs;
    const targetDir = library();
    const claimed = Array.from(this.running.values(), ({ job }) => job.outputFile);
    const name = await freeMatchName(matchFileName(map, gameStartTime), [targetDir, heldMatches], claimed);
    const parts = clipFolders.map((videoFolder) => ({
      videoFolder,
      stagingDir: snapshotFolderFor(videoFolder, now()),
    }));
    const [first] = parts;
    if (!first) throw new Error('No chunks to process');
    return {
      version: 1,
      id,
      createdAt: now(),
      attempts: 1,
      failures: 0,
      session: { gameStartTime: startMs, gameEndTime: endMs },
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
      ...first,
      parts,
      outputFile: join(targetDir, `${name}.mkv`),
      targetDir,
      pinning: true,
      isWhole,
    };
  }

  private async attempt(found: ExtractionJob): Promise<SaveOutcome> {
    const { log, onFailed } = this.needs;
    const save = new SaveJob(this.needs, found, this.quitting.signal);
    this.running.set(found.id, save);
    try {
      await save.change({});
      return { ok: true, videoPath: await this.run(save) };
    } catch (error) {
      if (this.quitting.signal.aborted) return { ok: false, error };
      const { metadata, session, outputFile, failures } = save.job;
      log.error(`Saving ${basename(outputFile)} failed:`, error);
      await save.change({ failures: failures + 1 });
      onFailed({ map: metadata.mapName, gameEndTime: session.gameEndTime }, found.id, error);
      return { ok: false, error };
    } finally {
      this.running.delete(found.id);
    }
  }

  private async run(save: SaveJob): Promise<string> {
    const { log, appEvents, reconcileEvents, onSaved } = this.needs;
    const audioOnly = await save.writeVideo();
    const { job } = save;
    await reconcileEvents(job.snapshotPath, job).catch((error) =>
      log.error("Couldn't complete the events from Steam's timeline:", error),
    );
    await writeMatchSidecar(job, audioOnly, log);
    const videoPath = await save.continueEarlier();
    appEvents.emit('matchSaved', { videoPath, ...job.session });
    appEvents.emit('videoListUpdated');
    await onSaved(job).catch((error) => log.warn("Couldn't note the saved match:", error));
    await save.forget();
    return videoPath;
  }
}

/*
 * Compares the matches in Steam's timelines with what is already saved or skipped, and passes the
 * rest to the match saver. A timer leads into run(), which lets one pass at a time go on; a pass
 * first deals with event files left from earlier matches, then searches the recordings, then saves
 * the candidates one by one. When the moment is wrong, it ends early and sets the timer again.
 * Steam's side counts in epoch seconds and the app's match times in milliseconds, so values are
 * converted where the two meet.
 */
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { CatchupProgress } from '../../../../shared/records/catchup-progress.ts';
import type { GameState } from '../../../../shared/records/game-state.ts';
import type { ProcessingStatus } from '../../../../shared/records/processing-status.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import type { AppEvents } from '../../../app-events.ts';
import type { AppLog } from '../../logging/app-log.ts';
import { readJson } from '../../storage/files/update-json.ts';
import { writeFileSafely } from '../../storage/files/write-file.ts';
import { steamIdOf } from '../install/steam-accounts.ts';
import { clipsCovering } from '../recording/covering-clips.ts';
import type { PlayerAccount, RecordingRoot } from '../recording/locate-recording.ts';
import { listRecordingClips } from '../recording/recording-clips.ts';
import type { EndedMatch, MatchSaver, MatchTimes } from '../save/match-saver.ts';
import type { TimeWindow } from '../session-ignore.ts';
import { catchupAfterStartMs, catchupAfterSystemStartMs, catchupRetryMs, shortestMatchMs } from '../tuning.ts';
import { endOf, readLeftMatches, stretchAt } from './left-matches.ts';
import {
  overlapFraction,
  pickRecoveryCandidates,
  type RecoveryCandidate,
  recoveryDefaults,
  type SavedWindow,
  type SkippedWindow,
} from './pick-candidates.ts';
import { readSavedWindows } from './saved-windows.ts';
import { type MatchWindow, mergeMatchWindows, readSteamTimelines, roundOf } from './steam-timelines.ts';
import { eventsFromTimeline } from './timeline-events.ts';

type Needs = {
  saver: MatchSaver;
  recordingRoots(): Promise<RecordingRoot[]>;
  playerAccount(steamId: string | null): Promise<PlayerAccount | null>;
  /** Where saved matches are: the library, and where they wait for it. */
  matchFolders(): string[];
  /** False while its drive is away: then nobody can tell what is saved already. */
  isLibraryThere(): Promise<boolean>;
  /** Rejects when it can't be read: then a deleted match might come back. */
  skippedWindows(): Promise<TimeWindow[]>;
  /** For the events of a match until its sidecar is written. */
  eventsFolder: string;
  isInLiveMatch(): boolean;
  appEvents: AppEvents;
  now(): number;
  log: AppLog;
};

type Found = { candidates: (RecoveryCandidate & { root: RecordingRoot })[]; skipped: SkippedWindow[] };

/** Saves the matches that were played while the app was closed, for as long as Steam still has them. */
export class MissedMatchRecovery {
  /**
   * Null until a pass reaches its first candidate, and again once the pass is over; onStatus
   * relies on this to ignore processing at other times.
   */
  private progress: CatchupProgress | null = null;
  private timer: NodeJS.Timeout | undefined;
  private running: Promise<void> | undefined;
  private cs2Running = false;
  private stopped = false;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  start({ startMinimized }: { startMinimized: boolean }) {
    const { appEvents } = this.needs;
    appEvents.on('stateChanged', this.onState);
    appEvents.on('processingStatus', this.onStatus);
    // Right after the system has started, the disk has other things to do.
    this.runWithin(startMinimized ? catchupAfterSystemStartMs : catchupAfterStartMs);
  }

  shutdown() {
    // Clearing the timer isn't enough: its callback may already be waiting for the pass under way,
    // and that pass checks this flag before its next candidate.
    this.stopped = true;
    clearTimeout(this.timer);
    this.needs.appEvents.off('stateChanged', this.onState);
    this.needs.appEvents.off('processingStatus', this.onStatus);
  }

  getProgress() {
    return this.progress;
  }

  /** Looks for missed matches after the given time, or as soon as the run under way is over. */
  runWithin(ms: number) {
    // There is one timer, so a new call replaces the earlier one, even if that was due sooner.
    clearTimeout(this.timer);
    if (this.stopped) return;
    const run = async () => {
      // Calling run() right away would just return the promise of the pass under way, which may
      // have looked too early to see what this call is about.
      await this.running;
      if (!this.stopped) await this.run();
    };
    this.timer = setTimeout(() => void run(), ms);
    this.timer.unref();
  }

  run(): Promise<void> {
    this.running ??= this.saveMissed()
      .catch((error) => this.needs.log.error('Recovery of missed matches failed:', error))
      .finally(() => {
        this.running = undefined;
        this.report(null);
      });
    return this.running;
  }

  /** The matches that are in Steam's recording and not in the library. */
  async findMissed(recentGraceSeconds: number = recoveryDefaults.recentGraceSeconds): Promise<Found> {
    const { recordingRoots, now } = this.needs;
    const found: Found = { candidates: [], skipped: [] };
    // A Map keeps the last value set for a key, so in reverse order the entry listed first wins
    // when a folder is listed twice, and the folder is read once.
    const roots = new Map((await recordingRoots()).toReversed().map((root) => [root.root, root]));
    for (const root of roots.values()) {
      const stretches = await readSteamTimelines(root.root);
      // The first stretch is taken for the earliest: saved matches are read from its start on.
      // Without stretches this root has nothing to recover.
      const [first] = stretches;
      if (!first) continue;
      const saved = await this.savedWindows(first.startEpochS * 1000);
      const windows = mergeUnsaved(stretches, [...saved.here, ...saved.gone]);
      const { candidates, skipped } = pickRecoveryCandidates(await listRecordingClips(root.root), windows, saved.here, {
        ...recoveryDefaults,
        recentGraceSeconds,
        deletedWindows: saved.gone,
        nowMs: now(),
      });
      found.candidates.push(...candidates.map((candidate) => ({ ...candidate, root })));
      found.skipped.push(...skipped);
    }
    return found;
  }

  /** When a match was played: the app may have been opened in the middle of it, or been away at its end. */
  async timesOf(match: EndedMatch, eventsPath: string): Promise<MatchTimes> {
    const { map, gameStartTime, gameEndTime, lastSeenMs } = match;
    try {
      const roots = await this.rootFolders();
      const last = lastSeenMs === undefined ? undefined : await stretchAt(map, lastSeenMs, roots);
      // No stretch gives Infinity, and Math.min then keeps the given end. An end noted at second
      // 900 becomes 245 when the stretch ended at 245.
      const endMs = (last?.endEpochS ?? Infinity) * 1000;
      return { ...(await this.startOf(match, eventsPath, roots)), gameEndTime: Math.min(gameEndTime, endMs) };
    } catch (error) {
      this.needs.log.warn("Couldn't look for the beginning and the end of a match:", error);
      return { gameStartTime, gameEndTime };
    }
  }

  private async startOf({ map, gameStartTime }: EndedMatch, eventsPath: string, roots: readonly string[]) {
    const [first] = (await readJson<Sidecar>(eventsPath))?.events ?? [];
    // Events that begin with round 1, or no events at all, give no sign of a missed beginning, so
    // the noted start stays.
    if (!first || first.round <= 1) return { gameStartTime };
    const noted = await stretchAt(map, gameStartTime, roots);
    const beganMs = noted?.events.find(({ entry }) => roundOf(entry) === 1)?.epochMs;
    if (beganMs === undefined || beganMs >= gameStartTime) return { gameStartTime };
    const { here, gone } = await this.savedWindows(beganMs);
    // What was saved or skipped before this start may be the beginning of the same match, which
    // must not be saved twice.
    const handled = [...here, ...gone].filter(({ startS }) => startS * 1000 < gameStartTime);
    // Math.max of nothing is -Infinity, so without such windows the match is whole from its round
    // 1. If it began at 0, was noted at 125 and is handled until 100, it starts at 100 and isn't
    // called whole.
    const handledUntilMs = Math.max(...handled.map(({ endS }) => endS * 1000));
    if (handledUntilMs <= beganMs) return { gameStartTime: beganMs, isWhole: true };
    return { gameStartTime: Math.min(gameStartTime, handledUntilMs) };
  }

  private async rootFolders() {
    return (await this.needs.recordingRoots()).map(({ root }) => root);
  }

  /**
   * As an arrow function in a field it keeps its instance and is the same reference for on() and
   * off(). With a grace of 300 seconds the look comes 330 seconds after the game closes, when a
   * match that ended with it no longer counts as just ended.
   */
  private readonly onState = ({ cs2Running }: GameState) => {
    // What the app failed to see is worth a look once the game is over.
    if (this.cs2Running && !cs2Running) this.runWithin((recoveryDefaults.recentGraceSeconds + 30) * 1000);
    this.cs2Running = cs2Running;
  };

  private readonly onStatus = ({ isProcessing, progress }: ProcessingStatus) => {
    // Processing reports percent, while the progress here is a fraction: 45 becomes 0.45.
    if (this.progress && isProcessing) this.report({ ...this.progress, progress: progress / 100 });
  };

  private async savedWindows(sinceMs: number): Promise<{ here: SavedWindow[]; gone: SavedWindow[] }> {
    const { saver, matchFolders, skippedWindows } = this.needs;
    const asWindow = (startMs: number, endMs: number) => ({ startS: startMs / 1000, endS: endMs / 1000 });
    // A pending job may have no saved match to find yet; without these windows its match would be
    // taken for missed.
    const saving = (await saver.pendingJobs()).map(({ session }) =>
      asWindow(session.gameStartTime, session.gameEndTime),
    );
    const here = [...(await readSavedWindows(matchFolders(), sinceMs)), ...saving];
    const handled = (await skippedWindows()).map(({ startMs, endMs }) => asWindow(startMs, endMs));
    // Matches in a row may share a few seconds.
    const isHere = ({ startS, endS }: SavedWindow) =>
      overlapFraction({ startEpochS: startS, endEpochS: endS }, here) >= recoveryDefaults.coveredOverlapFraction;
    // A skipped window that is at least half covered by saved ones counts as saved. Five shared
    // seconds of a 625-second window are under 1 percent, so such a window stays gone.
    const gone = handled.filter((window) => !isHere(window));
    return { here, gone };
  }

  private async saveMissed() {
    const { saver, isInLiveMatch, isLibraryThere, log } = this.needs;
    // Nothing is searched during a live match or before the saver's work has settled: a match
    // still on its way would look missed.
    if (isInLiveMatch() || !(await saver.inFlight.settled(catchupRetryMs))) return this.runWithin(catchupRetryMs);
    if (!(await this.saveLeft()) || !(await isLibraryThere())) return this.runWithin(catchupRetryMs);
    const { candidates, skipped } = await this.findMissed();
    for (const { match, reason } of skipped) log.debug(`Recovery leaves out ${match.map} (${reason})`);
    for (const [done, candidate] of candidates.entries()) {
      if (this.stopped) return;
      // Asked again before each candidate, since a save takes time and a match may have begun
      // meanwhile. The later pass searches anew, so the rest of the list needn't be kept.
      if (isInLiveMatch()) return this.runWithin(catchupRetryMs);
      const { map, startEpochS } = candidate.match;
      this.report({ total: candidates.length, done, mapName: map, startedAt: startEpochS * 1000, progress: 0 });
      await this.save(candidate);
    }
    // These get their turn once it is sure that nobody else saves them.
    if (skipped.some(({ reason }) => reason === 'ended-recently')) {
      this.runWithin(recoveryDefaults.recentGraceSeconds * 1000);
    }
  }

  /** False while a match that has just ended is on its way to its save. */
  private async saveLeft(): Promise<boolean> {
    const { saver, eventsFolder, log } = this.needs;
    // Files of pending jobs are not left over: they must neither be saved again nor deleted below.
    const inUse = (await saver.pendingJobs()).map(({ snapshotPath }) => snapshotPath);
    const left = await readLeftMatches(eventsFolder, new Set(inUse));
    const roots = await this.rootFolders();
    // Checked after the awaits above, because a match may have ended while the folder was read,
    // and its file could then be in the list.
    if (saver.inFlight.count() > 0) return false;
    for (const { match: seen, eventsPath } of left) {
      const match = { ...seen, gameEndTime: await endOf(seen, roots) };
      const { gameStartTime, gameEndTime, ctScore, tScore } = match;
      const { here, gone } = await this.savedWindows(gameStartTime);
      const window = { startEpochS: gameStartTime / 1000, endEpochS: gameEndTime / 1000 };
      const isSaved = overlapFraction(window, [...here, ...gone]) >= recoveryDefaults.coveredOverlapFraction;
      if (isSaved || gameEndTime - gameStartTime < shortestMatchMs || ctScore + tScore === 0) {
        // Already handled, too short or without a score: the file goes, or the next pass would
        // judge it again. With force, a file that is gone already is no error.
        await rm(eventsPath, { force: true });
        continue;
      }
      log.info(`Saving the match on ${match.map} that ended together with the app`);
      await saver.save(match, eventsPath);
    }
    return true;
  }

  private async save({ match, plan, root }: Found['candidates'][number]) {
    const { saver, playerAccount, eventsFolder, log } = this.needs;
    for (const [i, { folder, firstChunk, lastChunk, wallStartS, wallEndS }] of plan.segments.entries()) {
      const segment = `${i + 1}/${plan.segments.length}: ${folder.name} chunks ${firstChunk}..${lastChunk}`;
      log.info(`Recovery segment ${segment} (${Math.round(wallEndS - wallStartS)}s)`);
    }
    const steamId = root.accountId ? steamIdOf(root.accountId) : null;
    const player = steamId ? await playerAccount(steamId) : null;
    const isFilmed = (ms: number) =>
      plan.segments.some(({ wallStartS, wallEndS }) => ms >= wallStartS * 1000 && ms < wallEndS * 1000);
    // Null drops an event: no segment shows that moment.
    const { events, skipped } = eventsFromTimeline(match, (ms) => (isFilmed(ms) ? ms : null), player?.name ?? 'You');
    if (skipped.length > 0) log.debug(`Steam's timeline has more than events: ${skipped.join(', ')}`);
    const sidecar: Sidecar = { schemaVersion: 2, events, notes: [] };
    if (steamId) sidecar.matchContext = { povPlayerSteamId: steamId, povPlayerName: player?.name };
    const eventsPath = join(eventsFolder, `recovered-${Math.round(match.startEpochS)}.json`);
    await writeFileSafely(eventsPath, JSON.stringify(sidecar));

    const [startMs, endMs] = [plan.windowStartS * 1000, plan.windowEndS * 1000];
    // A folder with a gap yields several segments but is passed on once. The Set compares by
    // reference, which works because planSegments puts the same object into each of them.
    const clips = clipsCovering(Array.from(new Set(plan.segments.map(({ folder }) => folder))), startMs, endMs);
    await saver.save(
      {
        gameStartTime: match.startEpochS * 1000,
        gameEndTime: match.endEpochS * 1000,
        map: match.map,
        gameMode: match.mode === 'wingman' || match.mode === 'scrimcomp2v2' ? 'wingman' : 'competitive',
        // Steam doesn't tell; the demo will.
        ctScore: 0,
        tScore: 0,
        playerTeam: null,
        playerSteamId: steamId,
      },
      eventsPath,
      { startMs, endMs, clipFolders: clips.map(({ dir }) => dir) },
    );
  }

  private report(progress: CatchupProgress | null) {
    // Null after null is not sent, so a pass without candidates stays silent.
    if (!progress && !this.progress) return;
    this.progress = progress;
    this.needs.appEvents.emit('catchupProgress', progress);
  }
}

/** Joins the stretches of each match, but for those that are saved already: the rest of it may not be. */
function mergeUnsaved(stretches: readonly MatchWindow[], saved: readonly SavedWindow[]): MatchWindow[] {
  // The last run is the open one. A saved stretch gets a run to itself and opens a new one: with B
  // saved, A, B, C become [A], [B], [C], so A and C are not joined across B.
  const runs: MatchWindow[][] = [[]];
  for (const stretch of stretches) {
    const isSaved = overlapFraction(stretch, saved) >= recoveryDefaults.coveredOverlapFraction;
    if (isSaved) runs.push([stretch], []);
    else runs.at(-1)?.push(stretch);
  }
  return runs.flatMap((run) => mergeMatchWindows(run));
}

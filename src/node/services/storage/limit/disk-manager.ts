/*
 * Measures the storage and, where the rules call for it, clears one match or demo after another.
 * `check` runs a loop: measure, choose a step, publish the status, take the step, and measure anew
 * until no step is left or allowed. Events and a timer lead to the same `check`, and calls during
 * a run share its promise. `tried` carries failures from one round to the next, while `extras`
 * saves looking at every file again. Before `start`, a check measures and publishes but clears
 * nothing.
 */
import { isProtected } from '../../../../shared/library/tree-edits.ts';
import { messageOf } from '../../../../shared/error-message.ts';
import type { DiskStatus } from '../../../../shared/records/disk-status.ts';
import type { Settings } from '../../../../shared/records/settings.ts';
import type { AppEvents } from '../../../app-events.ts';
import type { Library } from '../../library/library.ts';
import type { AppLog } from '../../logging/app-log.ts';
import { verifyFfmpeg } from '../../media/verify-ffmpeg.ts';
import { deleteWithRetry } from '../files/delete-file.ts';
import { isBusyError } from '../files/busy-file.ts';
import { bytesPerGB } from '../files/size-of.ts';
import { libraryPaths } from '../folders.ts';
import { type CleanupStep, nextCleanupStep } from './cleanup-rules.ts';
import { type ExtrasGB, measureExtras } from './measure-extras.ts';
import { diskStatusOf, limitOf, type Measured, measureStorage } from './measure-storage.ts';
import { evictProsOverCap } from './pro-cache.ts';
import { checkEveryMs, filesPauseMs, settingsPauseMs, tryAgainMs, videoRoomGB } from './tuning.ts';

type Needs = {
  library: Pick<Library, 'tree' | 'lists' | 'openMatches' | 'convertQueue' | 'deletion'>;
  settings: { getSettings(): Settings };
  gameState: { isInLiveMatch(): boolean };
  appEvents: AppEvents;
  now(): number;
  ffmpegPath(): string;
  log: AppLog;
};

type LastCleanup = Pick<
  DiskStatus,
  'lastCleanupTime' | 'lastCleanupCount' | 'lastCleanupFreedGB' | 'lastCleanupKeptAudio'
>;

/** What else than matches may take more room now, or less. */
const extrasEvents = ['matchSaved', 'replayReady', 'videoDeleted', 'clipListUpdated', 'prosLibraryUpdated'] as const;

/** Keeps the library under the limit that the user has set. */
export class DiskManager {
  private status: DiskStatus | undefined;
  /** All but the matches, which takes a look at every file. */
  private extras: { sizes: ExtrasGB; atMs: number } | undefined;
  /**
   * Kept from check to check, so a status without a cleanup of its own still tells of the last
   * one.
   */
  private lastCleanup: LastCleanup = {};
  /** Matches that a step was tried on lately: a locked one isn't copied again and again. */
  private tried = new Map<string, { code: string | null; isStuck: boolean; atMs: number }>();
  private running: Promise<void> | undefined;
  private timer: NodeJS.Timeout | undefined;
  private dueAtMs = 0;
  /** Only a started one takes anything. */
  private isOn = false;
  private limits = '';
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  start() {
    const { appEvents, log } = this.needs;
    this.isOn = true;
    // Taken before listening: against the empty start value, the first change of an unrelated
    // setting would bring a check.
    this.limits = this.limitsNow();
    appEvents.on('settingsUpdated', this.onSettings);
    appEvents.on('videoListUpdated', this.onMatches);
    for (const event of extrasEvents) appEvents.on(event, this.onExtras);
    void this.check();
    log.info('DiskManager started');
  }

  stop() {
    const { appEvents } = this.needs;
    // Ends a running loop at its next measurement, since `mayClean` then says no; a step that has
    // begun isn't cut off.
    this.isOn = false;
    clearTimeout(this.timer);
    appEvents.off('settingsUpdated', this.onSettings);
    appEvents.off('videoListUpdated', this.onMatches);
    for (const event of extrasEvents) appEvents.off(event, this.onExtras);
  }

  /** As of the last check; waits for the first one. */
  async getStatus(): Promise<DiskStatus> {
    // A failed check publishes a status too, so there is one afterwards.
    if (!this.status) await this.check();
    return this.status!;
  }

  /** Measures everything, and makes room where it must. */
  check(): Promise<void> {
    // Two loops at once could each take a step for the same lack of room, so a call during a run
    // gets the promise of that run. The next regular check is counted from the end of this one.
    this.running ??= this.run().finally(() => {
      this.running = undefined;
      this.checkIn(checkEveryMs);
    });
    return this.running;
  }

  private readonly onSettings = () => {
    const limits = this.limitsNow();
    if (limits === this.limits) return;
    this.limits = limits;
    this.extras = undefined;
    this.checkIn(settingsPauseMs);
  };

  private readonly onMatches = () => this.checkIn(filesPauseMs);

  private readonly onExtras = () => {
    this.extras = undefined;
    this.checkIn(filesPauseMs);
  };

  private limitsNow() {
    const { outputPath, storageLimitGB, prosCapGB, convertTo2DWhenFull, protectedVideos, protectedFolders } =
      this.needs.settings.getSettings();
    const limits = [outputPath, storageLimitGB, prosCapGB, convertTo2DWhenFull];
    // Protecting or releasing a match counts as well, since it changes what may be cleared.
    return JSON.stringify([...limits, protectedVideos, protectedFolders]);
  }

  /** Unless a check is due sooner. */
  private checkIn(ms: number) {
    const dueAtMs = performance.now() + ms;
    // The sooner time wins: with the regular check 10 minutes away, a new file brings it down to 3
    // seconds, and another file a second later changes nothing. So a row of events can't put a
    // check off.
    if (!this.isOn || (this.timer && this.dueAtMs <= dueAtMs)) return;
    clearTimeout(this.timer);
    this.dueAtMs = dueAtMs;
    this.timer = setTimeout(() => {
      this.timer = undefined;
      // Files that came during a check are measured after it.
      void Promise.resolve(this.running).then(() => (this.isOn ? this.check() : undefined));
    }, ms);
    this.timer.unref();
  }

  private async run() {
    const { now, log } = this.needs;
    const cleanedUp = { count: 0, freedGB: 0, keptAudio: true };
    try {
      await this.trimPros();
      for (const [path, { atMs }] of this.tried) if (now() - atMs > tryAgainMs) this.tried.delete(path);
      for (;;) {
        const tried = new Map(Array.from(this.tried, ([path, { code }]) => [path, code]));
        const stuck = new Set(Array.from(this.tried).flatMap(([path, { isStuck }]) => (isStuck ? path : [])));
        const measured = await measureStorage(this.needs, { tried, stuck }, () => this.measureExtras());
        const step = this.mayClean(measured) ? nextCleanupStep(measured) : null;
        // Written when the loop ends after at least one cleared match, so the numbers cover all
        // steps of this cleanup.
        if (!step && cleanedUp.count > 0) {
          this.lastCleanup = {
            lastCleanupTime: now(),
            lastCleanupCount: cleanedUp.count,
            lastCleanupFreedGB: cleanedUp.freedGB,
            lastCleanupKeptAudio: cleanedUp.keptAudio,
          };
        }
        // Published before the step too, so listeners see the state that led to it.
        this.publish({ ...diskStatusOf(measured, step), ...this.lastCleanup });
        if (!step) return;
        const freedGB = await this.take(step, measured);
        // Null adds nothing to the count, but the loop measures again: something else may still
        // make room.
        if (freedGB === null) continue;
        cleanedUp.count++;
        cleanedUp.freedGB += freedGB;
        // One deletion is enough to make it false for the whole cleanup.
        cleanedUp.keptAudio &&= step.action === 'shrink';
      }
    } catch (error) {
      // Such as a drive that is away.
      log.warn('DiskManager: the check failed:', error);
      const none = { limitGB: 0, totalSizeGB: 0, freeSpaceGB: 0, isRecordingBlocked: false };
      this.publish({ ...(this.status ?? none), error: messageOf(error) });
    }
  }

  private async measureExtras(): Promise<ExtrasGB> {
    const now = performance.now();
    // Rounds of one cleanup share these sizes for up to 10 minutes. The regular check starts 10
    // minutes after the last one ended, so it looks at the files anew.
    if (this.extras && now - this.extras.atMs < checkEveryMs) return this.extras.sizes;
    const sizes = await measureExtras(libraryPaths(this.needs.settings.getSettings()));
    this.extras = { sizes, atMs: now };
    return sizes;
  }

  private mayClean({ freeGB }: Measured) {
    const { library, gameState } = this.needs;
    // What the user shrinks at this moment may be enough.
    if (!this.isOn || library.convertQueue.status.jobs.length > 0) return false;
    // The game comes first, unless its own match would find no room.
    return !gameState.isInLiveMatch() || freeGB < videoRoomGB;
  }

  private async trimPros() {
    // Without a cap, or with 0, no pro match is evicted.
    const { prosCapGB = 0 } = this.needs.settings.getSettings();
    const { pros } = libraryPaths(this.needs.settings.getSettings());
    if (this.isOn && prosCapGB > 0) await evictProsOverCap({ ...this.needs, prosFolder: pros, capGB: prosCapGB });
  }

  /** Answers the room that was made, or null when the match has stayed. */
  private async take({ action, path }: CleanupStep, measured: Measured): Promise<number | null> {
    const { library, settings, now, log } = this.needs;
    // A shrink takes minutes: the user may open or protect the match meanwhile, or raise the limit.
    const isWanted = () =>
      !library.openMatches.has(path) &&
      !isProtected(library.tree.lists, path) &&
      nextCleanupStep({ ...measured, limitGB: limitOf(settings.getSettings()) }) !== null;
    // Entered before the attempt and filled in after a failure, as the map holds this very object.
    // With neither a code nor `isStuck` the entry still stays for its 30 minutes.
    const tried = { code: null as string | null, isStuck: false, atMs: now() };
    this.tried.set(path, tried);
    try {
      if (action === 'shrink') {
        // `convert` can ask `isWanted` while it works. The answer sets the sizes measured before
        // the step against the limit of this moment: 5 GB measured, with the limit raised from 3
        // to 9, needs no step any more.
        const outcome = await library.convertQueue.convert(path, isWanted);
        return outcome.outcome === 'converted' ? outcome.freedBytes / bytesPerGB : null;
      }
      if (action === 'drop-demo') {
        await deleteWithRetry(path, log.debug);
        log.info(`DiskManager: deleted the kept demo ${path} to stay under the storage limit`);
        // Null as for a failure, so demos don't count among the cleared matches.
        return null;
      }
      await library.deletion.delete(path);
      log.info(`DiskManager: deleted ${path} to stay under the storage limit`);
      return measured.matches.find((match) => match.path === path)?.sizeGB ?? 0;
    } catch (error) {
      // When the user stepped in, the failure says nothing about the file, so its entry goes and
      // doesn't hold back a later try.
      if (!isWanted()) {
        this.tried.delete(path);
        return null;
      }
      const cause = error instanceof Error && error.cause ? error.cause : error;
      // A code such as EBUSY ends up in the status, where the match counts as locked.
      if (isBusyError(cause)) tried.code = String((cause as NodeJS.ErrnoException).code);
      else if (action === 'delete') tried.isStuck = true;
      // Without a cause it only has to wait, and without the video tool no match can be shrunk.
      else if (cause !== error) tried.isStuck = (await verifyFfmpeg(this.needs.ffmpegPath)).success;
      log.warn(`DiskManager: couldn't ${action} ${path}:`, error);
      return null;
    }
  }

  private publish(status: DiskStatus) {
    // Stored first, so a listener that asks `getStatus` gets this status.
    this.status = status;
    this.needs.appEvents.emit('diskChecked', status);
  }
}

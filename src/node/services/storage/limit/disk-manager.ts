import { isProtected } from '../../../../shared/library/tree-edits.ts';
import type { DiskStatus } from '../../../../shared/records/disk-status.ts';
import type { LibraryVideo } from '../../../../shared/records/library.ts';
import type { Settings } from '../../../../shared/records/settings.ts';
import type { AppEvents } from '../../../app-events.ts';
import type { Library } from '../../library/library.ts';
import { is2D } from '../../library/shrinking/convert-to-2d.ts';
import type { AppLog } from '../../logging/app-log.ts';
import { isBusyError } from '../files/busy-file.ts';
import { isWithinFolder } from '../files/within-folder.ts';
import { libraryPaths } from '../folders.ts';
import {
  blockedReason,
  type Cleanup,
  type CleanupStep,
  nextCleanupStep,
  type StoredMatch,
  usedGB,
} from './cleanup-rules.ts';
import { bytesPerGB, driveSpace, type ExtrasGB, measureExtras } from './measure-extras.ts';
import {
  checkEveryMs,
  filesPauseMs,
  matchRoomGB,
  settingsPauseMs,
  tryAgainMs,
  watchedWithinMs,
  writtenWithinMs,
} from './tuning.ts';

type Needs = {
  library: Pick<Library, 'tree' | 'lists' | 'convertQueue' | 'deletion'>;
  settings: { getSettings(): Settings };
  appEvents: AppEvents;
  now(): number;
  log: AppLog;
};

type Measured = Cleanup & { extras: ExtrasGB };
type LastCleanup = Pick<
  DiskStatus,
  'lastCleanupTime' | 'lastCleanupCount' | 'lastCleanupFreedGB' | 'lastCleanupKeptAudio'
>;

/** Keeps the library under the limit that the user has set. */
export class DiskManager {
  private status: DiskStatus | undefined;
  private extras: ExtrasGB | undefined;
  private lastCleanup: LastCleanup = {};
  /** Matches that a step was tried on lately: a locked one isn't copied again and again. */
  private tried = new Map<string, { code: string | null; atMs: number }>();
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
    this.limits = this.limitsNow();
    appEvents.on('settingsUpdated', this.onSettings);
    appEvents.on('videoListUpdated', this.onFiles);
    appEvents.on('clipListUpdated', this.onFiles);
    void this.check();
    log.info('DiskManager started');
  }

  stop() {
    const { appEvents } = this.needs;
    this.isOn = false;
    clearTimeout(this.timer);
    appEvents.off('settingsUpdated', this.onSettings);
    appEvents.off('videoListUpdated', this.onFiles);
    appEvents.off('clipListUpdated', this.onFiles);
  }

  /** As of the last check; waits for the first one. */
  async getStatus(): Promise<DiskStatus> {
    if (!this.status) await this.check();
    return this.status!;
  }

  /** Measures everything, and makes room where it must. */
  check(): Promise<void> {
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
    this.checkIn(settingsPauseMs);
  };

  private readonly onFiles = () => this.checkIn(filesPauseMs);

  private limitsNow() {
    const { outputPath, storageLimitGB, convertTo2DWhenFull, protectedVideos, protectedFolders } =
      this.needs.settings.getSettings();
    return JSON.stringify([outputPath, storageLimitGB, convertTo2DWhenFull, protectedVideos, protectedFolders]);
  }

  /** Unless a check is due sooner. */
  private checkIn(ms: number) {
    const dueAtMs = performance.now() + ms;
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
    const { library, now, log } = this.needs;
    const cleanedUp = { count: 0, freedGB: 0, keptAudio: true };
    this.extras = undefined;
    try {
      for (const [path, { atMs }] of this.tried) if (now() - atMs > tryAgainMs) this.tried.delete(path);
      for (;;) {
        const measured = await this.measure();
        // What the user shrinks at this moment may be enough.
        const mayClean = this.isOn && library.convertQueue.status.jobs.length === 0;
        const step = mayClean ? nextCleanupStep(measured) : null;
        if (!step && cleanedUp.count > 0) {
          this.lastCleanup = {
            lastCleanupTime: now(),
            lastCleanupCount: cleanedUp.count,
            lastCleanupFreedGB: cleanedUp.freedGB,
            lastCleanupKeptAudio: cleanedUp.keptAudio,
          };
        }
        this.publish(this.statusOf(measured, step));
        if (!step) return;
        const freedGB = await this.take(step, measured);
        if (freedGB === null) continue;
        cleanedUp.count++;
        cleanedUp.freedGB += freedGB;
        cleanedUp.keptAudio &&= step.action === 'shrink';
      }
    } catch (error) {
      log.error('DiskManager: the check failed:', error);
      const none = { limitGB: 0, totalSizeGB: 0, freeSpaceGB: 0, isRecordingBlocked: false };
      this.publish({ ...(this.status ?? none), error: error instanceof Error ? error.message : String(error) });
    }
  }

  /** Answers the room that was made, or null when the match has stayed. */
  private async take({ action, path }: CleanupStep, { matches }: Measured): Promise<number | null> {
    const { library, now, log } = this.needs;
    const tried = { code: null as string | null, atMs: now() };
    this.tried.set(path, tried);
    try {
      if (action === 'shrink') {
        const outcome = await library.convertQueue.convert(path);
        return outcome.outcome === 'converted' ? outcome.freedBytes / bytesPerGB : null;
      }
      await library.deletion.delete(path);
      log.info(`DiskManager: deleted ${path} to stay under the storage limit`);
      return matches.find((match) => match.path === path)?.sizeGB ?? 0;
    } catch (error) {
      const cause = error instanceof Error && error.cause ? error.cause : error;
      if (isBusyError(cause)) tried.code = String((cause as NodeJS.ErrnoException).code);
      log.warn(`DiskManager: couldn't ${action} ${path}:`, error);
      return null;
    }
  }

  private async measure(): Promise<Measured> {
    const { library, settings } = this.needs;
    const { storageLimitGB = 0, convertTo2DWhenFull = true } = settings.getSettings();
    const folders = libraryPaths(settings.getSettings());
    const { freeGB } = await driveSpace(folders.library);
    await library.lists.matches.refresh();
    this.extras ??= await measureExtras(folders);
    const { lists } = library.tree;
    const matches = (library.lists.matches.list ?? [])
      .filter(({ path }) => isWithinFolder(path, folders.library))
      .map((video) => this.storedMatch(video, isProtected(lists, video.path)));
    return {
      matches,
      keptDemosGB: this.extras.demos,
      // Settings that were lost must not cost a match.
      limitGB: storageLimitGB > 0 ? storageLimitGB : Infinity,
      freeGB,
      shrinks: convertTo2DWhenFull,
      tried: new Map(matches.flatMap(({ path }) => this.triedOn(path))),
      extras: this.extras,
    };
  }

  private triedOn(path: string): [string, string | null][] {
    const tried = this.tried.get(path);
    return tried ? [[path, tried.code]] : [];
  }

  private storedMatch(video: LibraryVideo, protectedByUser: boolean): StoredMatch {
    const { path, size, created, metadata, videoStartTime, reviewProgress } = video;
    const watchedAt = reviewProgress?.lastWatchedAt ?? 0;
    return {
      path,
      sizeGB: size / bytesPerGB,
      createdMs: metadata.timestamp || videoStartTime || created,
      isProtected: protectedByUser,
      isInUse: Date.now() - created < writtenWithinMs || this.needs.now() - watchedAt < watchedWithinMs,
      is2D: is2D(video),
    };
  }

  private statusOf(measured: Measured, step: CleanupStep | null): DiskStatus {
    const { matches, limitGB, freeGB, extras } = measured;
    const sizeOf = (some: readonly StoredMatch[]) => some.reduce((sum, { sizeGB }) => sum + sizeGB, 0);
    const locked = matches.filter(({ path }) => measured.tried.get(path));
    return {
      limitGB: Number.isFinite(limitGB) ? limitGB : Math.floor(usedGB(measured) + freeGB),
      totalSizeGB: usedGB(measured),
      protectedGB: sizeOf(matches.filter((match) => match.isProtected)),
      freeSpaceGB: freeGB,
      breakdownGB: { recordings: sizeOf(matches), ...extras },
      isRecordingBlocked: !step && freeGB < matchRoomGB,
      cleanupBlockedReason: step ? undefined : blockedReason(measured),
      lockedFileCount: locked.length,
      undeletableCodes: [...new Set(locked.map(({ path }) => measured.tried.get(path)!))],
      undeletableGB: sizeOf(locked),
      undeletablePaths: locked.map(({ path }) => path),
      ...this.lastCleanup,
    };
  }

  private publish(status: DiskStatus) {
    this.status = status;
    this.needs.appEvents.emit('diskChecked', status);
  }
}

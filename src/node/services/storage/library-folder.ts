import { access, constants } from 'node:fs/promises';
import type { SetupIssue } from '../../../shared/records/app-health.ts';
import type { Settings } from '../../../shared/records/settings.ts';
import type { AppEvents } from '../../app-events.ts';
import type { AppLog } from '../logging/app-log.ts';
import { isThere } from './files/is-there.ts';
import { makeFolder, tryToWriteIn } from './files/make-folder.ts';
import { libraryPaths } from './folders.ts';
import { driveRootOf, libraryIssue } from './library-issue.ts';

type Needs = {
  paths: { profile: string; heldMatches: string };
  settings: { getSettings(): Settings };
  issue: { raise(issue: SetupIssue): void; clear(): void };
  appEvents: AppEvents;
  log: AppLog;
};

const lookEveryMs = 5 * 60_000;
/** While it is missing: the player has just been asked for the drive. */
const lookAgainMs = 15_000;

/** Knows whether the library can be used, and tells when it comes back. */
export class LibraryFolder {
  private readonly listeners: ((library: string) => unknown)[] = [];
  /** The library that couldn't be used. */
  private missing: string | undefined;
  private seen: string | undefined;
  private timer: NodeJS.Timeout | undefined;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  /** Calls the listener whenever the library can be used again. */
  onAvailable(listener: (library: string) => unknown) {
    this.listeners.push(listener);
  }

  start() {
    this.needs.appEvents.on('settingsUpdated', this.onSettings);
    return this.look();
  }

  get isAvailable() {
    return this.missing === undefined;
  }

  stop() {
    this.needs.appEvents.off('settingsUpdated', this.onSettings);
    clearTimeout(this.timer);
    this.timer = undefined;
  }

  /** Makes the folder when it is missing; rejects when it can't be used. */
  async ensureOutputDirectory(): Promise<void> {
    const { paths, settings, issue, log } = this.needs;
    const { library } = libraryPaths(settings.getSettings());
    const isKnown = this.seen === library && this.missing === undefined;
    this.seen = library;
    const driveRoot = driveRootOf(library);
    const isDriveMissing = driveRoot !== undefined && !(await isThere(driveRoot));
    try {
      // The folder of a missing drive must not be made on the one that the system is on.
      if (isDriveMissing) throw new Error(`${driveRoot} is missing`);
      await makeFolder(library);
      await access(library, constants.W_OK);
      // Every few minutes it would keep the drive from its sleep.
      if (!isKnown) await tryToWriteIn(library);
    } catch (error) {
      const canHold = await access(paths.profile, constants.W_OK).then(
        () => true,
        () => false,
      );
      issue.raise(libraryIssue({ library, isDriveMissing, heldMatches: canHold ? paths.heldMatches : null }));
      if (this.missing !== library) log.error('Failed to create output directory:', error);
      this.missing = library;
      throw error;
    }
    if (this.missing === undefined) return;
    this.missing = undefined;
    issue.clear();
    log.info(`Output directory available again: ${library}`);
    for (const listener of this.listeners) {
      try {
        await listener(library);
      } catch (error) {
        log.error('Library-available listener failed:', error);
      }
    }
  }

  private readonly onSettings = (settings: Settings) => {
    if (libraryPaths(settings).library !== this.seen) void this.look();
  };

  private async look() {
    clearTimeout(this.timer);
    // It has told already.
    await this.ensureOutputDirectory().catch(() => {});
    clearTimeout(this.timer);
    this.timer = setTimeout(() => void this.look(), this.missing ? lookAgainMs : lookEveryMs).unref();
  }
}

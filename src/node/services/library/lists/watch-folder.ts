import { type FSWatcher, watch } from 'node:fs';
import { stat } from 'node:fs/promises';
import { basename } from 'node:path';
import type { AppLog } from '../../logging/app-log.ts';
import { isMissingError } from '../../storage/files/is-there.ts';

type Options = {
  /** For the log, such as `Library watcher`. */
  label: string;
  /** Asked again at each start. */
  folder(): string;
  /** The entry that changed. Null when any may have: the watch has just begun, or ended. */
  onChange(name: string | null): void;
  log: AppLog;
  /** The folder comes only with its first file: nothing to report. */
  mayBeMissing?: boolean;
  retryDelaysMs?: readonly number[];
};

const defaultDelaysMs = [1000, 2000, 5000, 10_000, 30_000];

/** Watches one folder, also one that comes and goes with its drive. */
export class FolderWatch {
  private watcher: FSWatcher | undefined;
  private timer: NodeJS.Timeout | undefined;
  private failures = 0;
  private isReported = false;
  private starts = 0;
  private readonly options: Options;

  constructor(options: Options) {
    this.options = options;
  }

  get isWatching() {
    return this.watcher !== undefined;
  }

  /** Also to watch another folder from now on, or to try again at once. */
  async start() {
    this.stop();
    const current = this.starts;
    const { label, folder, onChange, log } = this.options;
    const path = folder();
    try {
      // To watch a folder on a network drive that is gone would hold up everything.
      await stat(path);
      if (current !== this.starts) return;
      this.watcher = watch(path, { persistent: false });
    } catch (error) {
      if (current === this.starts) this.fail("can't watch the folder", error);
      return;
    }
    this.watcher.on('error', (error) => {
      if (current === this.starts) this.fail('watcher failed', error);
    });
    this.watcher.on('change', (event, name) => {
      if (current !== this.starts) return;
      // Some systems report the end of the folder itself like a change in it, and then nothing more.
      if (event === 'rename' && name === basename(path)) void this.start();
      else onChange(name === null ? null : String(name));
    });
    if (this.isReported) log.info(`${label}: watching again after ${this.failures} failed attempt(s)`);
    this.failures = 0;
    this.isReported = false;
    onChange(null);
  }

  stop() {
    this.starts++;
    clearTimeout(this.timer);
    this.watcher?.close();
    this.watcher = undefined;
  }

  private fail(what: string, error: unknown) {
    this.stop();
    const { label, onChange, log, mayBeMissing, retryDelaysMs = defaultDelaysMs } = this.options;
    const isFirst = this.failures === 0;
    const delayMs = retryDelaysMs[Math.min(this.failures, retryDelaysMs.length - 1)];
    this.failures++;
    this.timer = setTimeout(() => void this.start(), delayMs);
    this.timer.unref();
    if (!isFirst) return;
    this.isReported = !mayBeMissing || !isMissingError(error);
    if (this.isReported) log.warn(`${label}: ${what}, retrying in the background:`, error);
    onChange(null);
  }
}

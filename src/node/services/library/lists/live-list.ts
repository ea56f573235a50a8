import type { AppLog } from '../../logging/app-log.ts';
import { FolderWatch } from './watch-folder.ts';

type Options = {
  /** For the log. */
  label: string;
  folder(): string;
  /** Whether a change of this entry may change the list. */
  concerns(name: string): boolean;
  /** Without names anything may have changed. */
  refresh(names?: ReadonlySet<string>): Promise<unknown>;
  mayBeMissing?: boolean;
  log: AppLog;
};

/** Files often change several times in a row. */
const pauseMs = 20;

/** Keeps a list true to its folder. */
export class LiveList {
  private names: Set<string> | undefined = new Set();
  private timer: NodeJS.Timeout | undefined;
  private readonly watch: FolderWatch;
  private readonly options: Options;

  constructor(options: Options) {
    this.options = options;
    const { concerns, ...watched } = options;
    this.watch = new FolderWatch({
      ...watched,
      onChange: (name) => {
        if (name === null) this.refreshSoon();
        else if (concerns(name)) this.refreshSoon(name);
      },
    });
  }

  /** Also when the folder is another one now. */
  start() {
    void this.watch.start();
    this.refreshSoon();
  }

  stop() {
    this.watch.stop();
    clearTimeout(this.timer);
  }

  refreshSoon(name?: string) {
    // Whoever changed something may have made the folder first.
    if (this.options.mayBeMissing && !this.watch.isWatching) void this.watch.start();
    if (name === undefined) this.names = undefined;
    else this.names?.add(name);
    this.timer ??= setTimeout(() => {
      const { refresh, label, log } = this.options;
      const { names } = this;
      this.timer = undefined;
      this.names = new Set();
      refresh(names).catch((error) => log.error(`${label}: the list could not be read:`, error));
    }, pauseMs);
  }
}

/*
 * Queues imports on a promise chain and keeps one notice per import up to date, from preparing to
 * its outcome. A new import first adds its files to the waiting count, which the running import's
 * notice shows, and then joins the end of the chain.
 */
import { messageOf } from '../../../shared/error-message.ts';
import type { NoticeStore } from '../../notices/notice-store.ts';
import { importOutcome, type ImportResult } from './import-outcome.ts';

type Needs = {
  notices: NoticeStore;
  importFiles(paths: string[]): Promise<ImportResult>;
};

const fileCount = (count: number) => (count === 1 ? '1 file' : `${count} files`);

/** One import after the other, each with its notice. */
export class ImportRunner {
  private last: Promise<void> = Promise.resolve();
  private lastNumber = 0;
  /** Files of imports that haven't begun. */
  private waiting = 0;
  /**
   * Unset between imports, when there is no notice to update.
   */
  private runningKey: string | undefined;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  /** In the browser a file's path may take a while: it is copied first. */
  import(files: readonly Promise<string>[]): Promise<void> {
    const key = `import:${++this.lastNumber}`;
    this.waiting += files.length;
    if (this.runningKey) this.needs.notices.update(this.runningKey, { detail: this.waitingText });
    // `run` turns a failed import into a notice instead of a rejection, so the next one still gets
    // its turn.
    this.last = this.last.then(() => this.run(key, files));
    return this.last;
  }

  private get waitingText() {
    return this.waiting > 0 ? `${fileCount(this.waiting)} wait for their turn.` : 'Looking for demos in there.';
  }

  private async run(key: string, files: readonly Promise<string>[]) {
    const { notices, importFiles } = this.needs;
    // These files have their turn now, so the notice counts only those behind them.
    this.waiting = Math.max(0, this.waiting - files.length);
    this.runningKey = key;
    notices.working(`Preparing ${fileCount(files.length)}`, { key, icon: 'import', detail: this.waitingText });
    try {
      const paths = (await Promise.all(files)).filter(Boolean);
      // Lands in the `catch` below, like any failed import.
      if (paths.length === 0) throw new Error('No file could be handed over');
      const result = await importFiles(paths);
      const outcome = importOutcome(result);
      if (!outcome) notices.dismiss(key);
      else {
        const { tone, title, ...rest } = outcome;
        // The notice gets a video only if there is exactly one; with several it would be unclear
        // which is meant.
        const [videoPath, ...others] = result.videoPaths;
        notices[tone](title, { key, icon: 'import', videoPath: others.length > 0 ? undefined : videoPath, ...rest });
      }
    } catch (error) {
      notices.error("Couldn't import demos", {
        key,
        icon: 'import',
        detail: "Couldn't read those files. Try importing them again.",
        rawError: messageOf(error),
      });
    }
    if (this.runningKey === key) this.runningKey = undefined;
  }
}

import { pacedReadRate } from '../../media/tuning.ts';
import type { SaveProgress } from './save-progress.ts';

type Save = { totalSec: number };

/** The saves that are not finished yet: those who need the disk or the recording wait for them, and so does a quit. */
export class SavesInFlight {
  private readonly saves = new Set<Save>();
  private readonly waiting = new Set<() => void>();
  private readonly progress: SaveProgress;

  constructor(progress: SaveProgress) {
    this.progress = progress;
  }

  async during<T>(work: (save: Save) => Promise<T>): Promise<T> {
    const save: Save = { totalSec: 0 };
    this.saves.add(save);
    try {
      return await work(save);
    } finally {
      this.saves.delete(save);
      if (this.saves.size === 0) for (const settle of this.waiting) settle();
    }
  }

  count() {
    return this.saves.size;
  }

  /** False when a paced or paused save has more left than the given time. */
  canFinishWithin(ms: number): boolean {
    if (this.saves.size === 0) return true;
    if (this.progress.getStatus().isPaused) return false;
    if (!this.progress.isSparing()) return true;
    const totalSec = Array.from(this.saves).reduce((sum, save) => sum + save.totalSec, 0);
    const doneSec = this.progress.pacedSave?.doneSec ?? 0;
    return ((totalSec - doneSec) / pacedReadRate) * 1000 <= ms;
  }

  /** True once no save runs, false when the time is up before. */
  settled(timeoutMs: number): Promise<boolean> {
    if (this.saves.size === 0) return Promise.resolve(true);
    return new Promise((resolve) => {
      const settle = (settled: boolean) => {
        clearTimeout(timer);
        this.waiting.delete(done);
        resolve(settled);
      };
      const done = () => settle(true);
      const timer = setTimeout(settle, timeoutMs, false);
      this.waiting.add(done);
    });
  }
}

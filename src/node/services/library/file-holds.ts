import type { FileHolds } from '../../../shared/records/file-holds.ts';

type Hold = { count: number; closed: PromiseWithResolvers<void> };

/** A window that is stuck must not keep a file for good. */
const closedWithinMs = 1000;

/** Asks the window to let go of files for as long as they are being replaced or deleted. */
export class HeldFiles {
  private readonly holds = new Map<string, Hold>();
  private readonly tellWindow: () => boolean;

  /** `tellWindow` answers whether there is one that listens. */
  constructor(tellWindow: () => boolean) {
    this.tellWindow = tellWindow;
  }

  get current(): FileHolds {
    return { videoPaths: [...this.holds.keys()] };
  }

  /** Answers the end of the hold, which may be called more than once. */
  hold(videoPath: string): () => void {
    const hold = this.holds.get(videoPath) ?? this.begin(videoPath);
    hold.count++;
    let isHeld = true;
    return () => {
      if (isHeld && --hold.count === 0) {
        this.holds.delete(videoPath);
        this.tellWindow();
      }
      isHeld = false;
    };
  }

  /** Resolves once the window has closed a held file: until then it goes on reading, and would mix old with new. */
  async closed(videoPath: string): Promise<void> {
    await this.holds.get(videoPath)?.closed.promise;
  }

  /** What the window says it has closed. */
  setClosed({ videoPaths }: FileHolds) {
    for (const path of videoPaths) this.holds.get(path)?.closed.resolve();
  }

  private begin(videoPath: string): Hold {
    const hold: Hold = { count: 0, closed: Promise.withResolvers() };
    this.holds.set(videoPath, hold);
    if (this.tellWindow()) setTimeout(hold.closed.resolve, closedWithinMs).unref();
    else hold.closed.resolve();
    return hold;
  }
}

import type { FileHolds } from '../../../shared/records/file-holds.ts';

/** Asks the window to let go of files for as long as they are being replaced or deleted. */
export class HeldFiles {
  private readonly holds = new Map<string, number>();
  private readonly onChange: () => void;

  constructor(onChange: () => void) {
    this.onChange = onChange;
  }

  get current(): FileHolds {
    return { videoPaths: [...this.holds.keys()] };
  }

  /** Answers the end of the hold, which may be called more than once. */
  hold(videoPath: string): () => void {
    this.change(videoPath, 1);
    let isHeld = true;
    return () => {
      if (isHeld) this.change(videoPath, -1);
      isHeld = false;
    };
  }

  private change(videoPath: string, by: number) {
    const before = this.holds.get(videoPath) ?? 0;
    if (before + by > 0) this.holds.set(videoPath, before + by);
    else this.holds.delete(videoPath);
    if (before === 0 || before + by === 0) this.onChange();
  }
}

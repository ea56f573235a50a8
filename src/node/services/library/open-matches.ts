import { isSamePath } from '../storage/files/compare-paths.ts';

/** What the window shows: a match that lies open is in use, however long it is paused. */
export class OpenMatches {
  private readonly shown = new Set<{ videoPath: string }>();

  /** Answers the end of it. */
  show(videoPath: string): () => void {
    const one = { videoPath };
    this.shown.add(one);
    return () => void this.shown.delete(one);
  }

  has(path: string): boolean {
    return Array.from(this.shown).some(({ videoPath }) => isSamePath(videoPath, path));
  }
}

import type { LibraryVideo } from '../../shared/records/library.ts';

type Library = {
  videos: readonly LibraryVideo[];
  /** Those of the New pile, in its order. */
  waiting: readonly LibraryVideo[];
  isBeingDeleted(path: string): boolean;
};

/** Chooses what stands where the address names no match: the first new one. */
export class HomeMatch {
  private path: string | undefined;
  private visit: string | undefined;

  /** One that arrives meanwhile must not take the place of the one that is watched. Whoever keeps a match
   *  doesn't want to leave it either: only the next visit leads on. */
  choose({ videos, waiting, isBeingDeleted }: Library, visit: string): LibraryVideo | null {
    const watched = (this.visit === visit ? videos : waiting).find(({ path }) => path === this.path);
    const match = watched && !isBeingDeleted(watched.path) ? watched : waiting[0];
    this.path = match?.path;
    this.visit = visit;
    return match ?? null;
  }
}

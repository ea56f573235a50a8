import { createStore } from 'zustand/vanilla';
import type { LibraryVideo } from '../../../shared/records/library.ts';
import { isNewMatch } from '../match-facts.ts';

export type TriageNotice = {
  id: number;
  tone: 'done' | 'error' | 'working';
  text: string;
  undo?(): unknown;
  move?(): unknown;
};

/** What is being done with a match right now: its row has already left. */
export type Settling = 'keep' | 'delete';

type Status = {
  notice?: TriageNotice;
  settling: ReadonlyMap<string, Settling>;
  /** In this run of the app, like the next. */
  kept: number;
  deleted: number;
};

/** Long enough to think better of it. */
const readMs = 15_000;

/** What has just been done with matches, for the line under the match list. */
export class TriageStatus {
  readonly store = createStore<Status>(() => ({ settling: new Map(), kept: 0, deleted: 0 }));
  private lastId = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;

  notify(notice: Omit<TriageNotice, 'id'>) {
    clearTimeout(this.timer);
    this.store.setState({ notice: { ...notice, id: ++this.lastId } });
    if (notice.tone !== 'working') this.timer = setTimeout(() => this.dismiss(), readMs);
  }

  dismiss() {
    clearTimeout(this.timer);
    this.store.setState({ notice: undefined });
  }

  settle(paths: readonly string[], kind: Settling) {
    this.store.setState(({ settling }) => ({
      settling: new Map([...settling, ...paths.map((path) => [path, kind] as const)]),
    }));
  }

  unsettle(paths: readonly string[]) {
    const { settling } = this.store.getState();
    if (!paths.some((path) => settling.has(path))) return;
    const gone = new Set(paths);
    this.store.setState({ settling: new Map([...settling].filter(([path]) => !gone.has(path))) });
  }

  isSettling(path: string) {
    return this.store.getState().settling.has(path);
  }

  countKept(count: number) {
    this.store.setState(({ kept }) => ({ kept: kept + count }));
  }

  countDeleted(count: number) {
    this.store.setState(({ deleted }) => ({ deleted: deleted + count }));
  }

  /** Once the library has caught up, it tells by itself where a match is. */
  takeVideos(videos: readonly LibraryVideo[]) {
    const { settling } = this.store.getState();
    if (settling.size === 0) return;
    const listed = new Map(videos.map((video) => [video.path, video]));
    const isSettled = ([path, kind]: [string, Settling]) => {
      const video = listed.get(path);
      return !video || (kind === 'keep' && !isNewMatch(video));
    };
    this.unsettle([...settling].filter(isSettled).map(([path]) => path));
  }
}

import { remembered } from '../../app/window-memory.ts';
import { type BoardViewState, plainBoardView } from './board-view-model.ts';
import { homeCamera, type MapCamera } from './board-view.ts';

type Kept = { view?: BoardViewState; mapCamera?: MapCamera };

/** Matches whose boards are remembered, the one changed last at the end. */
const keptMatches = 200;
const kept = remembered<Record<string, Kept>>('tolvanex.boards.v1', {});

/** Keeps a match's board settings and its 2D camera. */
export const boardViewStore = {
  read: (videoPath: string): BoardViewState => ({ ...plainBoardView, ...kept.get()[videoPath]?.view }),
  readCamera: (videoPath: string): MapCamera => kept.get()[videoPath]?.mapCamera ?? homeCamera,
  write(videoPath: string, changes: Kept) {
    const { [videoPath]: before, ...others } = kept.get();
    const recent = Object.entries(others).slice(1 - keptMatches);
    kept.set({ ...Object.fromEntries(recent), [videoPath]: { ...before, ...changes } });
  },
};

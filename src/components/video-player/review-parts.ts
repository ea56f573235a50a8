import type { DemoSnapshot } from '../../shared/records/demo-snapshot.ts';
import type { LibraryVideo } from '../../shared/records/library.ts';
import { type Screen, screen } from '../app/screen.tsx';
import type { VideoClock } from './clock/video-clock.ts';
import type { CaptureTarget } from './stage/capture-target.ts';
import type { ReplayBoard } from './minimap/replay-board.ts';
import type { PenModel } from './pen/pen.ts';
import type { ReplayViewModel, ReplayViewState } from './view/replay-view.ts';

/** What every part of the review page is told about its match. */
export type ReviewProps = {
  match: LibraryVideo;
  /** Missing until the match has a demo. */
  snapshot: DemoSnapshot | undefined;
  /** The page's one video element; null while it is on its way. Follow its own events. */
  video: HTMLVideoElement | null;
  clock: VideoClock;
  /** To a time of the video, in seconds. */
  seek(seconds: number): void;
  /** The moment on screen in video seconds, exact to the frame: for whatever is drawn in step with the picture. */
  now(): number;
  /** What a picture of the page would show now; null when there is nothing to take one of. */
  captureTarget(): CaptureTarget | null;
  /** Draws over whatever the page shows. */
  pen: PenModel;
  /** The board while one is shown. */
  replayBoard(): ReplayBoard | null;
};

export type BoardProps = ReviewProps &
  Pick<ReplayViewState, 'mode' | 'board'> & {
    /** From the small board to the full one, and back. */
    onModeToggle(): void;
    /** Hears of the board that is painted, and with null that it is gone. */
    onReplayBoard(board: ReplayBoard | null): void;
  };

export type NotesPanelProps = ReviewProps & { replayView: ReplayViewModel };

/** Fills its parent: the picture and the room beside it for the small board, the whole stage for the full one. */
export const Board: Screen<BoardProps> = screen(
  async () => (await import('./minimap/minimap-overlay.tsx')).MinimapOverlay,
);

/** Right of the stage, 288 px wide. */
export const Notes: Screen<NotesPanelProps> = screen(async () => (await import('./notes/notes-panel.tsx')).NotesPanel);

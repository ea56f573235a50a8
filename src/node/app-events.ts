import { EventEmitter } from 'node:events';
import type { SetupHealth } from '../shared/records/app-health.ts';
import type { CatchupProgress } from '../shared/records/catchup-progress.ts';
import type { DiskStatus } from '../shared/records/disk-status.ts';
import type { GameState, SessionIgnoreStatus } from '../shared/records/game-state.ts';
import type { ProcessingStatus } from '../shared/records/processing-status.ts';
import type { Settings } from '../shared/records/settings.ts';

/** Events of the main process's one bus, each with its arguments. Services add theirs here. */
export type AppEventMap = {
  stateChanged: [state: GameState];
  settingsUpdated: [settings: Settings];
  sessionIgnoreChanged: [status: SessionIgnoreStatus];
  /** Each post of the game, as it came. */
  gsiState: [payload: unknown];
  /** Matches came, went or changed. */
  videoListUpdated: [];
  /** The same for clips. */
  clipListUpdated: [];
  /** What the library lists has changed. */
  matchesListed: [];
  clipsListed: [];
  notesListed: [];
  /** With all that was named after it. */
  videoDeleted: [videoPath: string];
  /** The window must let go of files, or may have them again. */
  fileHoldsChanged: [];
  convertTo2DChanged: [];
  processingStatus: [status: ProcessingStatus];
  diskChecked: [status: DiskStatus];
  /** Null when no missed match is being saved. */
  catchupProgress: [progress: CatchupProgress | null];
  failedSavesChanged: [];
  matchSaved: [match: SavedMatch];
  /** The demo queue, or a job in it, has changed. */
  demoStatus: [];
  /** A demo that came without a recording has found one. */
  demoLinkedToVod: [link: LinkedDemo];
  /** A match has its first demo, and can be watched from above. */
  replayReady: [videoPath: string];
  /** Downloaded pro matches came or went. */
  prosLibraryUpdated: [];
  setupHealth: [health: SetupHealth];
};

/** A match that has just come into the library. Times of its session in wall-clock ms. */
export type SavedMatch = { videoPath: string; gameStartTime: number; gameEndTime: number };

export type LinkedDemo = {
  kind: 'link' | 'already-linked';
  videoPath: string;
  demoName: string;
  /** Where its match would have come without the recording. */
  importPath: string;
};

export type AppEvents = EventEmitter<AppEventMap>;

export function createAppEvents(): AppEvents {
  const events: AppEvents = new EventEmitter();
  // Every open subscription of the window is a listener.
  events.setMaxListeners(0);
  return events;
}

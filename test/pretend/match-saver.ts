import { join } from 'node:path';
import { createAppEvents } from '../../src/node/app-events.ts';
import { MatchSaver, type MatchSaverNeeds } from '../../src/node/services/capture/save/match-saver.ts';
import { SaveProgress } from '../../src/node/services/capture/save/save-progress.ts';
import { createDiskLane } from '../../src/node/services/media/disk-lane.ts';
import { ffmpegProgram } from './recording.ts';

type Given = Partial<MatchSaverNeeds> & Pick<MatchSaverNeeds, 'findRecording' | 'log'>;

/** Saves matches without an app around it, into `library`, `held` and `pending` of a folder. */
export function createMatchSaver(folder: string, given: Given) {
  // `isGameRunning` is taken out because the progress needs it as well. `given` is spread last, so
  // what the caller passes replaces the defaults.
  const { log, isGameRunning = () => false } = given;
  return new MatchSaver({
    ffmpegPath: () => ffmpegProgram,
    diskLane: createDiskLane(),
    progress: new SaveProgress({ onChange() {}, log, isGameRunning }),
    isGameRunning,
    appEvents: createAppEvents(),
    now: Date.now,
    library: () => join(folder, 'library'),
    heldMatches: join(folder, 'held'),
    pendingSaves: join(folder, 'pending'),
    // Keeps the times as they are, without correcting them.
    timesOf: async ({ gameStartTime, gameEndTime }) => ({ gameStartTime, gameEndTime }),
    reconcileEvents: async () => {},
    // Holding a video gives back the function that lets it go; here both do nothing.
    holdVideo: () => () => {},
    onSaved: async () => {},
    onFailed: (_match, _id, error) => console.error(error),
    ...given,
  });
}

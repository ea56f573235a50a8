import type { DemoSync } from '../../../shared/records/demo-snapshot.ts';
import { calibrationOf } from '../../../shared/replay/demo-clock.ts';

/** How far the search for the demo's moments in the picture has come. */
export type PictureSync = { state: 'idle' | 'queued' | 'starting' | 'measuring'; /** 0 to 1. */ progress?: number };

type Input = {
  sync: DemoSync;
  /** The video has a picture that can be compared with the demo. */
  hasPicture: boolean;
  pictureSync: PictureSync;
};

const stillWaiting = {
  queued: ' It starts once other work is done.',
  starting: ' It starts in a moment.',
  measuring: '',
};

/** How the replay is lined up with the video, in a word and in a sentence. */
export function syncWords({ sync, hasPicture, pictureSync }: Input): { chip: string; detail: string } {
  if (!hasPicture || sync.synthetic) {
    return {
      chip: 'auto',
      detail: 'The 2D replay is synced to this recording automatically. If it drifts, nudge it here.',
    };
  }
  const calibration = calibrationOf(sync);
  const isMatched = Boolean(calibration?.pov?.length);
  const { state, progress = 0 } = pictureSync;
  if (state !== 'idle') {
    const detail = isMatched
      ? "Lined up with the video's frames, and measuring them again with this version of the app."
      : "Synced from the game's events for now, and lining itself up with the video's frames.";
    return {
      chip: state === 'measuring' ? `matching ${Math.round(progress * 100)}%` : 'matching',
      detail: detail + stillWaiting[state],
    };
  }
  if (isMatched) {
    return {
      chip: 'frame-matched',
      detail:
        'Lined up with the frames where your own shots and deaths show in the video. If something still looks off, nudge it a frame at a time.',
    };
  }
  if (calibration?.failReason) {
    return {
      chip: 'game events',
      detail:
        "This video couldn't be matched frame by frame, so the replay follows the game's events. If it drifts, nudge it here.",
    };
  }
  return {
    chip: 'matching',
    detail: "Synced from the game's events for now, and lining itself up with the video's frames in the background.",
  };
}

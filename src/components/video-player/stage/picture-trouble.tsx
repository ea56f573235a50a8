import { Button } from '../../kit/button.tsx';
import { Failed } from '../../kit/page-states.tsx';
import { type Playback, usePlayback } from '../playback/playback.ts';

type PictureTroubleProps = {
  playback: Playback;
  /** Opens the board in the recording's place, where there is one. */
  onBoard: (() => void) | undefined;
};

/** Says what is wrong where the recording would be, and offers what works. */
export function PictureTrouble({ playback, onBoard }: PictureTroubleProps) {
  const trouble = usePlayback(playback, (state) => state.trouble);
  if (!trouble) return null;
  const isSilentlyBlack = trouble === 'noPicture';
  return (
    <div className="absolute inset-0 grid place-items-center bg-board-bg">
      <div className="grid max-w-110 justify-items-start gap-3 p-6 text-base">
        {isSilentlyBlack ? (
          <Failed title="This PC can't show the recording's picture">
            It can be heard, but the part of the system that decodes its video is missing. That happens with HEVC
            recordings.
          </Failed>
        ) : (
          <Failed
            title="Couldn't play this recording"
            onAction={() => playback.video?.load()}
            raw={playback.video?.error?.message}
          >
            Its file may have been moved, or is damaged.
          </Failed>
        )}
        {/* The board runs on the recording's time: without that it would stand still. */}
        {isSilentlyBlack && onBoard && (
          <Button look="primary" onClick={onBoard}>
            Watch the 2D replay
          </Button>
        )}
      </div>
    </div>
  );
}

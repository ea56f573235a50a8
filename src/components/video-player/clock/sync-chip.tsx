/*
 * Shows how the replay is lined up with its video and opens a popover to shift it. A button press
 * works out a new total from the current nudge, stores it for this video and sync, and reports the
 * use; the chip and the popover both show the value read back from the store. Steps are one frame,
 * or a tenth of a second with Shift.
 */
import { ArrowCounterClockwiseIcon, CaretLeftIcon, CaretRightIcon } from '@phosphor-icons/react';
import type { DemoSync } from '../../../shared/records/demo-snapshot.ts';
import { Button, IconButton } from '../../kit/button.tsx';
import { Popover } from '../../kit/popover.tsx';
import { usage } from '../../usage/usage.ts';
import { setNudgeMs, useNudgeMs } from './nudge.ts';
import { syncWords } from './sync-words.ts';

/** One frame of a recording. */
const stepMs = 1000 / 60;
const longStepMs = 100;

type SyncChipProps = { videoPath: string; sync: DemoSync };

/** Nothing compares the pictures of a video with its demo yet. */
const pictures = { hasPicture: false, pictureSync: { state: 'idle' } } as const;

/**
 * Rounds for display only, so a stored 16.7 reads "+17 ms". The sign is written by hand in front
 * of the absolute value, and zero has none.
 */
const written = (ms: number) => `${ms > 0 ? '+' : ms < 0 ? '−' : ''}${Math.abs(Math.round(ms))} ms`;

/** Tells how board and video are lined up, and lets the user move one against the other. */
export function SyncChip({ videoPath, sync }: SyncChipProps) {
  const nudgeMs = useNudgeMs(videoPath, sync);
  // With `hasPicture` false, `syncWords` answers before it looks at the matching state, so the
  // chip reads "auto" here.
  const { chip, detail } = syncWords({ sync, ...pictures });
  // Takes the new total, not a step. `reset` is judged by that total, so stepping back to exactly
  // 0 is reported like the Reset button.
  const nudgeTo = (ms: number) => {
    setNudgeMs(videoPath, sync, ms);
    usage.capture('REPLAY_SYNC_NUDGED', { reset: ms === 0 });
  };
  // Rounding to tenths keeps thirds of a millisecond from piling up and lets steps cancel out: 0 +
  // 16.667 becomes 16.7, and 16.7 − 16.667 = 0.033 becomes 0 again. Without it a tiny remainder
  // would keep the nudge label on the chip and Reset enabled.
  const nudgeBy = (ms: number) => nudgeTo(Math.round((nudgeMs + ms) * 10) / 10);
  return (
    <Popover
      label="Sync"
      side="top"
      className="w-70 p-3"
      trigger={
        <Button look="quiet" size="small" className="text-micro">
          <span className="inline-block first-letter:uppercase">{chip}</span>
          {nudgeMs !== 0 && <span className="font-stretch-semi-condensed">{written(nudgeMs)}</span>}
        </Button>
      }
    >
      <p className="text-muted-foreground">{detail}</p>
      <div className="mt-2 flex items-center gap-1">
        <IconButton
          icon={CaretLeftIcon}
          label="Replay a frame earlier"
          tip={{ label: 'A frame earlier', also: { chord: 'Shift', does: 'a tenth of a second' } }}
          onClick={({ shiftKey }) => nudgeBy(shiftKey ? -longStepMs : -stepMs)}
        />
        <span className="min-w-16 text-center font-stretch-semi-condensed">{written(nudgeMs)}</span>
        <IconButton
          icon={CaretRightIcon}
          label="Replay a frame later"
          tip={{ label: 'A frame later', also: { chord: 'Shift', does: 'a tenth of a second' } }}
          onClick={({ shiftKey }) => nudgeBy(shiftKey ? longStepMs : stepMs)}
        />
        <span className="flex-1" />
        <Button
          look="quiet"
          size="small"
          icon={ArrowCounterClockwiseIcon}
          disabledReason={nudgeMs === 0 ? 'Nothing is nudged' : undefined}
          onClick={() => nudgeTo(0)}
        >
          Reset
        </Button>
      </div>
    </Popover>
  );
}

/*
 * Puts the transport buttons and the match timeline under the video and ties both to the same
 * playback, playhead and seek function. Match facts and the video's length go into useTimeline,
 * which gives back the timeline, the notes and the jump targets. Those targets serve the shortcuts
 * and the transport's event buttons alike through one handler, which ends in the seek it was
 * given.
 */
import { useMemo } from 'react';
import { useShortcut } from '../../keys/use-shortcut.ts';
import { cx } from '../../kit/class-names.ts';
import { type Playback, usePlayback } from '../playback/playback.ts';
import { type Playhead, usePlayhead } from '../playback/playhead.ts';
import { Transport } from '../playback/transport.tsx';
import { useSkipDeadTime } from '../playback/use-skip-dead-time.ts';
import type { ReviewProps } from '../review-parts.ts';
import { useMatchFacts } from '../use-match-facts.ts';
import { nextTarget } from './jump-targets.ts';
import { clockLabelAt, type RoundSpan, roundSpans } from './video-round-clock.ts';
import { useTimeline } from './timeline-model.ts';
import { Timeline } from './timeline.tsx';

function GameClock({ playhead, rounds }: { playhead: Playhead; rounds: readonly RoundSpan[] }) {
  const round = usePlayhead(playhead, (seconds) => clockLabelAt(rounds, seconds)?.round);
  const label = usePlayhead(playhead, (seconds) => clockLabelAt(rounds, seconds)?.label);
  const bomb = usePlayhead(playhead, (seconds) => clockLabelAt(rounds, seconds)?.bomb);
  // Round 0 is a real round, shown as Knife, so the check is for undefined and not for a falsy
  // value.
  if (round === undefined) return null;
  return (
    <span className={cx('min-w-18 text-title font-stretch-semi-condensed', bomb && 'text-warning-ink')}>
      {round === 0 ? 'Knife' : `R${round}`} {label}
    </span>
  );
}

type DockProps = ReviewProps & { playback: Playback; playhead: Playhead };

/** Under the picture: its buttons, and the match along the time of its video. */
export function Dock({ match, snapshot, video, clock, seek, now, playback, playhead }: DockProps) {
  const durationSeconds = usePlayback(playback, (state) => state.durationSeconds);
  const { rounds, kills } = useMatchFacts(match.path, snapshot);
  const { timeline, notes, targets } = useTimeline({ match, snapshot, kills, durationSeconds });
  const { sync, videoStartTime, nudgeMs } = clock;
  // The memo compares the three clock fields one by one, so a new clock object with equal values
  // doesn't rebuild the spans. A further field passed on here has to join the list below as well.
  const spans = useMemo(
    () => roundSpans({ match, timeline, clock: { sync, videoStartTime, nudgeMs }, rounds }),
    [match, timeline, sync, videoStartTime, nudgeMs, rounds],
  );
  const skip = useSkipDeadTime({ video, rounds, clock });

  const toEvent = (direction: 1 | -1) => {
    // Position and playing state are read at the press, not at the last render. With no target
    // left in that direction the press does nothing.
    const target = nextTarget(targets, now(), direction, playback.get().isPlaying);
    if (target !== undefined) seek(target);
  };
  useShortcut('jump.prevEvent', () => toEvent(-1), { repeats: true });
  useShortcut('jump.nextEvent', () => toEvent(1), { repeats: true });

  return (
    <section className="col-span-full border-t border-border bg-card pb-2">
      <Transport
        playback={playback}
        playhead={playhead}
        gameClock={<GameClock playhead={playhead} rounds={spans} />}
        onEvent={toEvent}
        noEvents={targets.length > 0 ? undefined : 'This match has no events'}
        skip={skip}
      />
      <Timeline timeline={timeline} notes={notes} playhead={playhead} onSeek={seek} />
    </section>
  );
}

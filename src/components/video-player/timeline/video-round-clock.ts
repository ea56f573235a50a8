import { formatTime } from '../../../shared/format-time.ts';
import { bombSeconds, roundSeconds } from '../../../shared/game-constants.ts';
import type { ArtifactRound } from '../../../shared/records/artifact.ts';
import type { LibraryVideo } from '../../../shared/records/library.ts';
import { videoTimeForTick } from '../../../shared/replay/demo-clock.ts';
import { formatClock } from '../../../shared/replay/round-clock.ts';
import type { VideoClock } from '../clock/video-clock.ts';
import { eventSeconds } from './event-time.ts';
import type { MatchTimeline } from './match-timeline.ts';
import { shownEntries } from './round-entries.ts';

/** A round in video seconds. */
export type RoundSpan = {
  round: number;
  start: number;
  /** The end of the freeze time. */
  liveStart: number;
  end: number;
  plant?: number;
  plantEnd?: number;
  /** What the game's clock showed at `liveStart`; missing where only the start of the round is known. */
  clockAtStart?: number;
};

/** A jump lands a moment before its round. */
const leadSeconds = 0.25;

type Input = {
  match: LibraryVideo;
  timeline: Pick<MatchTimeline, 'durationSeconds' | 'entries' | 'bomb'>;
  clock: VideoClock;
  /** From the demo, which knows them to the tick. */
  rounds?: readonly ArtifactRound[];
};

export function roundSpans({ match, timeline, clock, rounds = [] }: Input): RoundSpan[] {
  const { durationSeconds, entries, bomb } = timeline;
  const { sync, videoStartTime } = clock;
  const shown = shownEntries(entries);
  return shown.map(({ marker, positionPercentage }, i) => {
    const { round } = marker;
    const start = (positionPercentage / 100) * durationSeconds;
    const nextPercent = shown[i + 1]?.positionPercentage ?? 100;
    const plant = bomb.find((event) => event.type === 'bombPlant' && event.round === round)?.videoTime;
    const span = {
      round,
      start,
      end: (nextPercent / 100) * durationSeconds,
      plant,
      plantEnd: bomb.find((event) => event.type !== 'bombPlant' && event.round === round)?.videoTime,
    };
    const inDemo = sync && rounds.find((other) => other.round - sync.roundOffset === round);
    if (inDemo) {
      const secondsOf = (tick: number) => videoTimeForTick(sync, tick, 'world', clock);
      // A decided round's clock runs on until the next one, here as on the board.
      const end = Math.min(span.end, secondsOf(inDemo.endTick));
      return { ...span, end, liveStart: secondsOf(inDemo.freezeEndTick), clockAtStart: roundSeconds };
    }
    const live = match.equipmentMarkers.find((event) => event.round === round && event.timestamp >= marker.timestamp);
    if (!live) return { ...span, liveStart: start };
    const liveStart = eventSeconds(live, { videoStartTime, roundCalibration: match.roundCalibration });
    return { ...span, liveStart, clockAtStart: roundSeconds };
  });
}

/** What the game's clock shows at a moment of the video; nothing before the first round. */
export function clockLabelAt(rounds: readonly RoundSpan[], seconds: number) {
  const current = rounds.findLast(({ start, liveStart }) => Math.min(start, liveStart) - leadSeconds <= seconds);
  if (!current) return undefined;
  const { round, liveStart, end, plant, plantEnd = end, clockAtStart } = current;
  const isPlanted = plant !== undefined && plant > liveStart && plant < end;
  if (isPlanted && seconds > plant) {
    return { round, label: formatClock(bombSeconds - (Math.min(seconds, plantEnd) - plant)), bomb: true };
  }
  const elapsed = Math.max(0, Math.min(seconds, isPlanted ? plant : end) - liveStart);
  const label = clockAtStart === undefined ? `+${formatTime(elapsed)}` : formatClock(clockAtStart - elapsed);
  return { round, label, bomb: false };
}

import type { ArtifactRound } from '../../../shared/records/artifact.ts';
import { videoTimeForTick } from '../../../shared/replay/demo-clock.ts';
import type { VideoClock } from '../clock/video-clock.ts';

/** From shortly after a round is decided to the moment when the next one goes live, in video seconds. */
export type DeadTimeSpan = { round: number; start: number; end: number; jumpTo: number };

/** The last kill is worth a look at what it left behind. */
const afterEventSeconds = 2;
const leastSeconds = 1;

type Round = Pick<ArtifactRound, 'round' | 'startTick' | 'freezeEndTick' | 'endTick'>;

/** `lastEventTicks` tell when each round was decided. */
export function deadTimeSpans(
  rounds: readonly Round[],
  lastEventTicks: readonly number[],
  clock: VideoClock,
): DeadTimeSpan[] {
  const { sync } = clock;
  if (!sync) return [];
  const secondsOf = (tick: number) => videoTimeForTick(sync, tick, 'world', clock);
  const sorted = rounds.toSorted((a, b) => a.startTick - b.startTick);
  const spans: DeadTimeSpan[] = [];
  for (const tick of lastEventTicks.toSorted((a, b) => a - b)) {
    const index = sorted.findIndex(({ freezeEndTick, endTick }) => freezeEndTick <= tick && tick <= endTick);
    const next = sorted[index + 1];
    if (index < 0 || !next) continue;
    const { round } = sorted[index]!;
    if (spans.some((span) => span.round === round)) continue;
    const start = secondsOf(tick) + afterEventSeconds;
    const end = secondsOf(next.startTick);
    const jumpTo = secondsOf(next.freezeEndTick);
    if ([start, end, jumpTo].every(Number.isFinite) && end - start >= leastSeconds) {
      spans.push({ round, start, end, jumpTo });
    }
  }
  return spans;
}

/** Says where to go on when playing runs into dead time. Whoever goes there on purpose may stay. */
export class DeadTimeSkipper {
  private chosen: DeadTimeSpan | undefined;
  private readonly spans: readonly DeadTimeSpan[];

  constructor(spans: readonly DeadTimeSpan[]) {
    this.spans = spans;
  }

  /** The user has put the playhead there. */
  place(seconds: number) {
    this.chosen = this.spanAt(seconds);
  }

  jumpTarget(seconds: number): number | undefined {
    const span = this.spanAt(seconds);
    if (span !== this.chosen) this.chosen = undefined;
    return span && !this.chosen ? span.jumpTo : undefined;
  }

  private spanAt(seconds: number) {
    return this.spans.find(({ start, jumpTo }) => start <= seconds && seconds < jumpTo);
  }
}

/** Skips while `isOn` answers so. Answers how to stop. */
export function attachSkipper(video: HTMLVideoElement, skipper: DeadTimeSkipper, isOn: () => boolean): () => void {
  let frame = 0;
  const check = () => {
    if (!isOn() || video.paused || video.seeking || video.ended) return;
    const target = skipper.jumpTarget(video.currentTime);
    if (target !== undefined) video.currentTime = target;
  };
  const run = () => {
    check();
    frame = isOn() && !video.paused ? requestAnimationFrame(run) : 0;
  };
  const start = () => {
    if (!frame) run();
  };
  const place = () => skipper.place(video.currentTime);
  const listening = new AbortController();
  const { signal } = listening;
  for (const event of ['seeking', 'seeked']) video.addEventListener(event, place, { signal });
  for (const event of ['play', 'timeupdate']) video.addEventListener(event, start, { signal });
  start();
  return () => {
    listening.abort();
    cancelAnimationFrame(frame);
  };
}

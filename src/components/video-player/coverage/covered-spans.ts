import type { LibraryVideo } from '../../../shared/records/library.ts';
import { tickForVideoTime } from '../../../shared/replay/demo-clock.ts';
import type { VideoClock } from '../clock/video-clock.ts';
import type { CoveredSpan } from './coverage-gap.ts';

/** What a video shows of its match: a rendered view its segments, a recording all that it holds. */
export function coveredSpans(
  { povRender }: Pick<LibraryVideo, 'povRender'>,
  durationSeconds: number,
  clock: VideoClock,
): CoveredSpan[] {
  const { sync } = clock;
  if (povRender) {
    const { segments, fps } = povRender;
    return segments.map(({ startTick, endTick, frame, frames }) => ({
      start: frame / fps,
      end: (frame + frames) / fps,
      startTick,
      endTick,
    }));
  }
  if (!sync || !(durationSeconds > 0)) return [];
  const tickAt = (seconds: number) => tickForVideoTime(sync, seconds, 'world', clock);
  return [{ start: 0, end: durationSeconds, startTick: tickAt(0), endTick: tickAt(durationSeconds) }];
}

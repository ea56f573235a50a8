import type { LibraryVideo } from '../../../shared/records/library.ts';
import type { CoveredSpan } from './coverage-gap.ts';

/** What a rendered view shows of its match. A recording has no gaps: where it ends, so does the page's time. */
export const coveredSpans = ({ povRender }: Pick<LibraryVideo, 'povRender'>): CoveredSpan[] =>
  (povRender?.segments ?? []).map(({ startTick, endTick, frame, frames }) => ({
    start: frame / povRender!.fps,
    end: (frame + frames) / povRender!.fps,
    startTick,
    endTick,
  }));

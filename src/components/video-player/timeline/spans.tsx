/*
 * Draws stretches of time as thin bars laid over the track. The timeline brings start and end as
 * percentages, so the bars follow the track's width without measuring, and memo skips the redraw
 * while the timeline object stays the same.
 */
import { memo } from 'react';
import { cx } from '../../kit/class-names.ts';
import type { MatchTimeline } from './match-timeline.ts';

/**
 * From 20 to 35 gives left 20% and width 15%.
 */
const across = (from: number, to: number) => ({ left: `${from}%`, width: `${to - from}%` });

/** What lasts: clutches above the kills, the planted bomb at the foot. */
export const Spans = memo(({ timeline }: { timeline: MatchTimeline }) => (
  <>
    {timeline.clutchSpans.map(({ key, outcome, startPct, endPct }) => (
      <span
        key={key}
        className={cx(
          'absolute top-1 h-[3px] min-w-1 border border-b-0',
          outcome === 'won' ? 'border-good' : 'border-muted-foreground',
        )}
        style={across(startPct, endPct)}
      />
    ))}
    {timeline.postPlants.map(({ key, startPercent, endPercent }) => (
      <span key={key} className="absolute top-[61px] h-0.5 bg-c4/75" style={across(startPercent, endPercent)} />
    ))}
  </>
));

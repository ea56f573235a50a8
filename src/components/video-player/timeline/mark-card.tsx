/*
 * Shows a card above the given anchor with the text of one mark. The wording comes from markText,
 * which gets the whole timeline because a kill's text depends on the opening duels around it.
 */
import { type DrawnAnchor, DrawnCard } from '../../kit/hover-card.tsx';
import { markText } from './mark-text.ts';
import type { MatchTimeline } from './match-timeline.ts';
import type { TrackMark } from './track-marks.ts';

type MarkCardProps = { mark: TrackMark; anchor: DrawnAnchor; timeline: MatchTimeline };

/** Tells about the mark nearest the pointer. */
export function MarkCard({ mark, anchor, timeline }: MarkCardProps) {
  // The timeline stands in for the fights that markText looks through.
  const { title, lines, hint } = markText(mark.marker, timeline);
  return (
    <DrawnCard anchor={anchor} side="top">
      <p className="font-semibold">{title}</p>
      {lines.map((line) => (
        <p key={line}>{line}</p>
      ))}
      <p className="mt-1 text-muted-foreground">{hint}</p>
    </DrawnCard>
  );
}

import { type DrawnAnchor, DrawnCard } from '../../kit/hover-card.tsx';
import { type MarkText, markText } from './mark-text.ts';
import type { MatchTimeline } from './match-timeline.ts';
import type { TrackMark } from './track-marks.ts';

type MarkCardProps = { mark: TrackMark | undefined; anchor: DrawnAnchor; timeline: MatchTimeline };

/** Tells about the mark nearest the pointer. */
export function MarkCard({ mark, anchor, timeline }: MarkCardProps) {
  const text: MarkText | undefined = mark && markText(mark.marker, timeline);
  return (
    <DrawnCard anchor={mark && anchor} side="top">
      {text && (
        <>
          <p className="font-semibold">{text.title}</p>
          {text.lines.map((line) => (
            <p key={line}>{line}</p>
          ))}
          <p className="mt-1 text-muted-foreground">{text.hint}</p>
        </>
      )}
    </DrawnCard>
  );
}

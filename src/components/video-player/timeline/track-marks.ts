import { allEvents, type EventFilters } from './event-filters.ts';
import { killClusters, type TrackView } from './kill-clusters.ts';
import type { TimelineMarker } from './markers.ts';
import type { MatchTimeline } from './match-timeline.ts';
import type { NoteMarker } from './note-markers.ts';

export type MarkType = (TimelineMarker | NoteMarker)['type'];

/** How a mark stands on the track, in pixels. What helped stands on the line at 40, what cost hangs from it. */
export const markShapes: Record<MarkType, { topPx: number; heightPx: number; widthPx: number }> = {
  kill: { topPx: 26, heightPx: 14, widthPx: 6 },
  headshot: { topPx: 26, heightPx: 14, widthPx: 6 },
  rapidKill: { topPx: 26, heightPx: 14, widthPx: 13 },
  assist: { topPx: 33, heightPx: 7, widthPx: 6 },
  openingDuelWon: { topPx: 18, heightPx: 6, widthPx: 6 },
  death: { topPx: 41, heightPx: 14, widthPx: 6 },
  openingDuelLost: { topPx: 56, heightPx: 5, widthPx: 6 },
  note: { topPx: 62, heightPx: 6, widthPx: 3 },
  bombPlant: { topPx: 71, heightPx: 6, widthPx: 5 },
  bombDefuse: { topPx: 71, heightPx: 6, widthPx: 5 },
  bombExplode: { topPx: 71, heightPx: 6, widthPx: 5 },
  clutchStart: { topPx: 13, heightPx: 6, widthPx: 5 },
  clutchWin: { topPx: 13, heightPx: 6, widthPx: 5 },
  clutchLoss: { topPx: 13, heightPx: 6, widthPx: 5 },
};

export type TrackMark = {
  key: string;
  marker: TimelineMarker | NoteMarker;
  /** 0 to 100 along the shown part. */
  percent: number;
};

/** The part of the video on the track. */
type TrackWindow = Pick<TrackView, 'startSeconds' | 'spanSeconds'>;

/** Everything but kills, in the order in which it is painted. */
export function trackMarks(
  timeline: MatchTimeline,
  notes: readonly NoteMarker[],
  { startSeconds, spanSeconds }: TrackWindow,
  filters: EventFilters = allEvents,
): TrackMark[] {
  const { deaths, assists, bomb, clutches, openingDuels } = timeline;
  const duels = filters.openingDuels;
  const markers = [
    ...(filters.notes ? notes : []),
    ...(filters.bombs ? bomb : []),
    ...clutches,
    ...(filters.kills ? assists : []),
    ...openingDuels.filter(({ won }) => duels.enabled && (won ? duels.kills : duels.deaths)),
    ...(filters.deaths ? deaths : []),
  ];
  return markers.flatMap((marker) => {
    const percent = ((marker.videoTime - startSeconds) / spanSeconds) * 100;
    return percent >= 0 && percent <= 100 ? [{ key: keyOf(marker), marker, percent }] : [];
  });
}

/** Kills, merged as the width of the track asks for. */
export const killMarks = ({ kills }: MatchTimeline, view: TrackView): TrackMark[] =>
  killClusters(kills, view, markShapes.kill.widthPx).map((marker) => ({
    key: keyOf(marker),
    marker,
    percent: marker.positionPercentage,
  }));

const keyOf = (marker: TimelineMarker | NoteMarker) =>
  marker.type === 'note' ? marker.id : `${marker.type}-${marker.round}-${marker.timestamp}`;

/** Marks are small, so the pointer takes the nearest within reach. */
const reachPx = 9;

/** `xPx` and `yPx` from the corner of the track's inside, which is `widthPx` wide. */
export function nearestMark(marks: readonly TrackMark[], xPx: number, yPx: number, widthPx: number) {
  let nearest: TrackMark | undefined;
  let least = reachPx;
  for (const mark of marks) {
    const { topPx, heightPx, widthPx: markPx } = markShapes[mark.marker.type];
    const x = Math.max(0, Math.abs((mark.percent / 100) * widthPx - xPx) - markPx / 2);
    const y = Math.max(0, topPx - yPx, yPx - topPx - heightPx);
    const distance = Math.hypot(x, y);
    if (distance > least || (distance === least && nearest)) continue;
    nearest = mark;
    least = distance;
  }
  return nearest;
}

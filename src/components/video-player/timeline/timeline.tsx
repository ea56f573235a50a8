/*
 * Draws the seek bar and turns pointer input into seeks. The timeline and notes become round cells
 * and marks placed by percentage, and the pointer hook picks the nearest mark or a place on the
 * bar and reports it through `onSeek`. The playhead feeds back the current round and second
 * through React, while its line is moved directly in the DOM.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import { formatTime } from '../../../shared/format-time.ts';
import type { Playhead } from '../playback/playhead.ts';
import { usePlayhead } from '../playback/playhead.ts';
import { MarkCard } from './mark-card.tsx';
import { KillCounts, Marks, NearMark } from './marks.tsx';
import type { MatchTimeline } from './match-timeline.ts';
import type { NoteMarker } from './note-markers.ts';
import { RatingLane } from './rating-lane.tsx';
import { roundCells, RoundLines, RoundNumbers } from './rounds.tsx';
import { roundFilter } from './round-filter.ts';
import { killMarks, trackMarks } from './track-marks.ts';
import { useTrackPointer } from './use-track-pointer.ts';

type TimelineProps = {
  timeline: MatchTimeline;
  notes: readonly NoteMarker[];
  playhead: Playhead;
  /**
   * Takes video seconds, and is called again and again during a drag.
   */
  onSeek(seconds: number): void;
};

/** A round counts as begun when a jump lands just before it. */
const roundLeadSeconds = 0.25;

/**
 * Made once, outside the component, so that the same object is passed on each render.
 */
const everyRound = roundFilter([]);

/** The seek bar: time runs left to right, what helped stands above the line, what cost hangs under it. */
export function Timeline({ timeline, notes, playhead, onSeek }: TimelineProps) {
  const { durationSeconds } = timeline;
  // This element lies inside the slider's padding. Marks, pointer positions and the card's anchor
  // are all measured against it, so 0% means the same place for each of them.
  const inside = useRef<HTMLDivElement>(null);
  const widthPx = useWidth(inside);
  const cells = useMemo(() => roundCells(timeline), [timeline]);
  // Both mark lists depend on this object's identity, so a fresh one on each render would rebuild
  // them each time. Within this component the name hides the global `window`.
  const window = useMemo(() => ({ startSeconds: 0, spanSeconds: durationSeconds }), [durationSeconds]);
  const marks = useMemo(() => trackMarks(timeline, notes, window), [timeline, notes, window]);
  // Only these depend on the width, so only these are drawn anew with it.
  const kills = useMemo(() => killMarks(timeline, { ...window, widthPx }), [timeline, window, widthPx]);
  // In a video of 100 s, second 10 counts as 10.25%, so a round starting at 10.2% is already
  // current. The search from the end relies on cells being in order of time, and before the first
  // one the key is undefined.
  const currentKey = usePlayhead(playhead, (seconds) => {
    const percent = ((seconds + roundLeadSeconds) / durationSeconds) * 100;
    return cells.findLast(({ from }) => from <= percent)?.key;
  });
  // Whole seconds are enough for the slider's spoken value.
  const seconds = usePlayhead(playhead, Math.floor);
  // When two marks are equally near, the earlier in the list wins, so a kill gives way to any
  // other mark at the same distance.
  const { near, handlers } = useTrackPointer({
    marks: [...marks, ...kills],
    secondsAt: (fraction) => fraction * durationSeconds,
    onSeek,
    // A press on a mark goes to the mark's own time, not to the place under the pointer, which may
    // be some pixels off.
    onMark: ({ marker }) => onSeek(marker.videoTime),
  });
  // Stands in for an element, as a mark has none of its own here. It measures when asked, so it
  // stays right after scrolling or resizing. At 25% of a track 800 px wide the point lies 200 px
  // from the left edge.
  const anchor = {
    getBoundingClientRect: () => {
      const { left, top, width } = inside.current!.getBoundingClientRect();
      return new DOMRect(left + ((near?.percent ?? 0) / 100) * width, top, 0, 0);
    },
  };

  return (
    <section aria-label="Timeline" className="relative grid grid-cols-[132px_minmax(0,1fr)]">
      <div className="flex flex-col pl-2">
        <span className="flex h-4.25 justify-between rounded-[3px] bg-accent pr-2 pl-1 text-micro/4.25 font-medium text-accent-foreground">
          Events
          <span className="font-stretch-semi-condensed">
            {timeline.kills.length} / {timeline.deaths.length}
          </span>
        </span>
      </div>
      <div
        role="slider"
        aria-label="Place in the video"
        aria-valuemin={0}
        aria-valuemax={Math.floor(durationSeconds)}
        aria-valuenow={seconds}
        aria-valuetext={formatTime(seconds)}
        tabIndex={0}
        className="h-25.5 touch-none rounded-l-sm bg-well px-3 focus-visible:-outline-offset-2"
      >
        <div ref={inside} className="relative h-full" {...handlers}>
          <RoundNumbers cells={cells} currentKey={currentKey} />
          <RoundLines cells={cells} timeline={timeline} filter={everyRound} />
          <svg aria-hidden className="absolute inset-0 size-full overflow-visible">
            <Marks marks={marks} filter={everyRound} />
            <Marks marks={kills} filter={everyRound} />
            {near && <NearMark mark={near} />}
          </svg>
          <KillCounts marks={kills} />
        </div>
      </div>
      {timeline.ratings.length > 0 && <RatingLane ratings={timeline.ratings} currentKey={currentKey} />}
      <PlayheadLine playhead={playhead} durationSeconds={durationSeconds} />
      {near && <MarkCard mark={near} anchor={anchor} timeline={timeline} />}
    </section>
  );
}

/**
 * The width is 0 until the observer first reports, which it does soon after observing starts, so
 * the first render merges kills for a width of 0.
 */
function useWidth(element: React.RefObject<HTMLElement | null>) {
  const [width, setWidth] = useState(0);
  useEffect(() => {
    // Rounding keeps changes of less than a pixel from setting a new width and merging the kills
    // again.
    const observer = new ResizeObserver(([entry]) => setWidth(Math.round(entry!.contentRect.width)));
    observer.observe(element.current!);
    return () => observer.disconnect();
  }, [element]);
  return width;
}

/** Moves with every frame, so it is no business of React's. */
function PlayheadLine({ playhead, durationSeconds }: { playhead: Playhead; durationSeconds: number }) {
  const line = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const { style } = line.current!;
    // What `follow` returns is handed to React as the effect's cleanup, so a new playhead or
    // duration replaces the old subscription.
    return playhead.follow((seconds) => {
      // A duration of 0 would divide by zero, so the line then rests at the start.
      const percent = durationSeconds > 0 ? Math.min(100, Math.max(0, (seconds / durationSeconds) * 100)) : 0;
      style.transform = `translateX(${percent}%)`;
    });
  }, [playhead, durationSeconds]);
  // The left inset of 36 units is 144 px, the 132 px column plus the track's 12 px padding, and
  // the right inset is that padding again. Change these together, or the line drifts from the
  // marks. The moving child is as wide as this box, so its translation in percent is a percentage
  // of the track.
  return (
    <div className="pointer-events-none absolute -top-1 right-3 bottom-0 left-36">
      <div ref={line} className="h-full will-change-transform">
        <i className="absolute inset-y-0 -left-px w-0.5 bg-you before:absolute before:top-0 before:-left-1 before:border-x-5 before:border-t-6 before:border-x-transparent before:border-t-you" />
      </div>
    </div>
  );
}

/*
 * Shows at most one pinned comment over the map while the video is near its moment. The video's
 * time chooses the note's id, and while there is one, a loop lays the area over the map's current
 * box in each frame. The pin is placed in percent of that area, so it needs no new render when the
 * map moves or is zoomed.
 */
import { MapPinIcon } from '@phosphor-icons/react';
import { useEffect, useMemo, useRef } from 'react';
import { videoSrcOf } from '../../../../shared/media-paths.ts';
import { Glyph } from '../../../kit/glyph.tsx';
import { mapBox } from '../../pen/drawn-box.ts';
import { StrokesPicture } from '../../pen/strokes-picture.tsx';
import type { ReviewProps } from '../../review-parts.ts';
import { useVideoTime } from '../use-note-clock.ts';
import { useNotes } from '../use-notes.ts';

/** A pinned comment is on the map around its moment. */
const shownSeconds = { before: 0.1, after: 5 };

type PinnedNotesProps = Pick<ReviewProps, 'match' | 'video' | 'now' | 'replayBoard'>;

/** The comments pinned to the moment that the board shows. They move with the map. */
export function PinnedNotes({ match, video, now, replayBoard }: PinnedNotesProps) {
  const notes = useNotes(videoSrcOf(match.path));
  const pinned = useMemo(() => notes?.filter(({ pin }) => pin) ?? [], [notes]);
  const area = useRef<HTMLDivElement>(null);
  const shownId = useVideoTime(video, () => {
    const seconds = now();
    // A note at 10 s shows from 9.9 s until just before 15 s. Where several overlap, the last in
    // the list wins.
    return pinned.findLast(
      ({ timestamp }) => timestamp <= seconds + shownSeconds.before && seconds < timestamp + shownSeconds.after,
    )?.id;
  });
  const note = pinned.find(({ id }) => id === shownId);
  useEffect(() => {
    if (!shownId) return undefined;
    let frame = 0;
    const place = () => {
      // Asked for before the return below, so the loop goes on while there is no map and finds it
      // when it is back.
      frame = requestAnimationFrame(place);
      const map = mapBox(replayBoard());
      const element = area.current;
      if (!map || !element) return;
      // The offset is counted from the parent's corner: a map at 300 in a parent at 100 is moved
      // by 200.
      const { left, top } = element.parentElement!.getBoundingClientRect();
      Object.assign(element.style, {
        translate: `${map.left - left}px ${map.top - top}px`,
        width: `${map.width}px`,
        height: `${map.height}px`,
      });
    };
    place();
    return () => cancelAnimationFrame(frame);
  }, [shownId, replayBoard]);
  // Stands after the hooks, which have to run in the same order in each render.
  if (!note?.pin) return null;
  const { x, y, strokes } = note.pin;
  return (
    <div className="pointer-events-none absolute inset-0 overflow-clip">
      <div ref={area} className="absolute top-0 left-0">
        <StrokesPicture strokes={strokes} widthPx={3} />
        <div
          className="absolute flex items-start gap-1"
          style={{ left: `${x * 100}%`, top: `${y * 100}%`, translate: '-8px -16px' }}
        >
          <Glyph icon={MapPinIcon} on className="text-you" />
          {note.content && (
            <p className="line-clamp-3 w-max max-w-48 rounded-md border border-border bg-popover/90 px-2 py-1 text-small">
              {note.content}
            </p>
          )}
        </div>
      </div>
    </div>
  );
}

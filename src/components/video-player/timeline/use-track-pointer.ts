import { type PointerEvent, useEffect, useState } from 'react';
import { nearestMark, type TrackMark } from './track-marks.ts';

/** Further than this a press on a mark has become a drag along the bar. */
const dragPx = 4;

type Options = {
  marks: readonly TrackMark[];
  secondsAt(fraction: number): number;
  onSeek(seconds: number): void;
  onMark(mark: TrackMark): void;
};

/** The pointer on the track: over marks it takes the nearest, elsewhere it drags the playhead. */
export function useTrackPointer({ marks, secondsAt, onSeek, onMark }: Options) {
  const [near, setNear] = useState<TrackMark>();
  const [pressedAtPx, setPressedAtPx] = useState<number>();
  // Whoever goes on by keyboard has left the pointer lying there: its card would cover what they do.
  useEffect(() => {
    if (!near) return undefined;
    const leave = () => setNear(undefined);
    window.addEventListener('keydown', leave);
    return () => window.removeEventListener('keydown', leave);
  }, [near]);

  const placeOf = ({ currentTarget, clientX, clientY }: PointerEvent<HTMLElement>) => {
    const { left, top, width } = currentTarget.getBoundingClientRect();
    return { x: clientX - left, y: clientY - top, width };
  };
  const seekTo = ({ x, width }: { x: number; width: number }) =>
    onSeek(secondsAt(Math.min(1, Math.max(0, x / Math.max(1, width)))));

  return {
    near: pressedAtPx === undefined ? near : undefined,
    handlers: {
      onPointerMove(event: PointerEvent<HTMLElement>) {
        const place = placeOf(event);
        if (pressedAtPx === undefined) return setNear(nearestMark(marks, place.x, place.y, place.width));
        if (near && Math.abs(place.x - pressedAtPx) <= dragPx) return;
        setNear(undefined);
        seekTo(place);
      },
      onPointerDown(event: PointerEvent<HTMLElement>) {
        if (event.button !== 0) return;
        event.currentTarget.setPointerCapture(event.pointerId);
        const place = placeOf(event);
        const mark = nearestMark(marks, place.x, place.y, place.width);
        setNear(mark);
        setPressedAtPx(place.x);
        if (mark) onMark(mark);
        else seekTo(place);
      },
      onPointerUp: () => setPressedAtPx(undefined),
      onPointerCancel: () => setPressedAtPx(undefined),
      onPointerLeave: () => setNear(undefined),
    },
  };
}

/*
 * Hands its div to the holder, which puts the element there before the browser paints; a changed
 * path or identity detaches and attaches anew.
 */
import { useLayoutEffect, useRef } from 'react';
import type { Playing, VideoHolder } from './video-holder.ts';

/** Where the page's video element is shown. */
export function VideoHost({ holder, path, identity }: Playing & { holder: VideoHolder }) {
  const place = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => holder.attach(place.current!, { path, identity }), [holder, path, identity]);
  return <div ref={place} className="relative size-full" />;
}

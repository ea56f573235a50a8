import { useEffect, useState, useSyncExternalStore } from 'react';
import { crossFade, type Fade } from './cross-fade.ts';
import { createVideo, playPath } from './video-elements.ts';
import { takeWarmVideo } from './warm-up.ts';

type Listener = (video: HTMLVideoElement | null) => void;

/** What the element plays. It stays while either stays the same: a match whose file has moved plays on. */
export type Playing = { path: string | undefined; identity?: string };

/** Elements that were playing when they left their place a moment ago. */
const resuming = new WeakSet<HTMLVideoElement>();

/** A page's one video element. It comes and goes with the match, and moves between places without stopping. */
export class VideoHolder {
  private current: HTMLVideoElement | null = null;
  private last: { path?: string; identity?: string; video: HTMLVideoElement } | undefined;
  private fade: Fade | undefined;
  private readonly listeners = new Set<Listener>();

  /** Null while no place shows it. */
  readonly get = () => this.current;

  /** Tells the listener at once what is there now, and then of every change. */
  readonly subscribe = (listener: Listener) => {
    this.listeners.add(listener);
    listener(this.current);
    return () => {
      this.listeners.delete(listener);
    };
  };

  /** Shows the element in a place, fading from the match before; answers how to take it out again. */
  attach(place: HTMLElement, { path, identity = path }: Playing): () => void {
    const { last } = this;
    const stays = last && (last.identity === identity || last.path === path);
    const video = stays ? last.video : (takeWarmVideo(path) ?? createVideo());
    if (last && !stays) {
      this.fade = crossFade({ container: place, from: last.video, to: video, previous: this.fade });
    }
    this.last = { path, identity, video };
    playPath(video, path);
    // Whoever looks for the picture takes the first element, and one that fades out still lies there.
    if (video.parentNode !== place) place.prepend(video);
    this.set(video);
    if (resuming.has(video)) void video.play().catch(() => {});
    return () => {
      if (!video.paused) {
        resuming.add(video);
        queueMicrotask(() => resuming.delete(video));
      }
      video.pause();
      if (this.current === video) this.set(null);
    };
  }

  /** Lets go of the file. */
  close() {
    if (this.last) playPath(this.last.video, undefined);
    this.last = undefined;
  }

  private set(video: HTMLVideoElement | null) {
    if (video === this.current) return;
    this.current = video;
    for (const listener of Array.from(this.listeners)) listener(video);
  }
}

/** The holder of a page, for as long as the page is open. */
export function useVideoHolder(): VideoHolder {
  const [holder] = useState(() => new VideoHolder());
  useEffect(() => () => holder.close(), [holder]);
  return holder;
}

export const useVideo = (holder: VideoHolder) => useSyncExternalStore(holder.subscribe, holder.get);

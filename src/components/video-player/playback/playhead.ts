import { useSyncExternalStore } from 'react';
import { playClock } from './play-clock.ts';
import type { Playback } from './playback.ts';

/** Clocks on screen show seconds: more often would draw the same. */
const stateIntervalMs = 250;

/** Where the video is, for everything on the page that moves or changes with it. */
export class Playhead {
  private seconds = 0;
  private readonly followers = new Set<(seconds: number) => void>();
  private readonly listeners = new Set<() => void>();
  private readonly playback: Playback;

  constructor(playback: Playback) {
    this.playback = playback;
  }

  /** Follows the video until the answer is called. */
  start() {
    const { playback } = this;
    const clock = playClock({
      readTime: playback.now,
      isPlaying: () => playback.get().isPlaying,
      onVisualTime: (seconds) => {
        for (const follow of this.followers) follow(seconds);
      },
      onStateTime: (seconds) => {
        if (seconds === this.seconds) return;
        this.seconds = seconds;
        for (const listener of this.listeners) listener();
      },
      stateIntervalMs,
    });
    let wasPlaying = false;
    const update = () => {
      const { isPlaying } = playback.get();
      if (isPlaying && !wasPlaying) clock.start();
      else if (!isPlaying && wasPlaying) clock.stop();
      else clock.publish(true);
      wasPlaying = isPlaying;
    };
    update();
    const stop = playback.subscribe(update);
    return () => {
      stop();
      clock.dispose();
    };
  }

  /** Called with every frame, and once at once. */
  readonly follow = (follower: (seconds: number) => void) => {
    this.followers.add(follower);
    follower(this.playback.now());
    return () => {
      this.followers.delete(follower);
    };
  };

  /** The time a moment ago, which changes a few times a second. */
  readonly get = () => this.seconds;

  readonly subscribe = (listener: () => void) => {
    this.listeners.add(listener);
    return () => {
      this.listeners.delete(listener);
    };
  };
}

/** Draws the reader anew only when what it makes of the time changes. */
export const usePlayhead = <Part extends string | number | boolean | undefined>(
  playhead: Playhead,
  select: (seconds: number) => Part,
) => useSyncExternalStore(playhead.subscribe, () => select(playhead.get()));

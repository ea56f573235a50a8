/*
 * Binds the playback shortcuts to a Playback and shares one hold between the play key and a press
 * on the picture. A press starts the hold, then waits on the window for its end, which either
 * releases or cancels it. Skips and frame steps act at once and repeat while their key is held.
 */
import { useEffect, useState } from 'react';
import { useShortcut } from '../../keys/use-shortcut.ts';
import { usage } from '../../usage/usage.ts';
import { stepFrame } from './frame-step.ts';
import { holdToFastForward } from './hold-to-fast-forward.ts';
import type { Playback } from './playback.ts';

export const skipSeconds = 5;
const fastForwardRate = 4;

/** Ends a press where it ends, or where the window stops hearing of it. */
function whenReleased(isEnd: (event: Event) => boolean, run: (isCancelled: boolean) => void) {
  // One signal takes off all four listeners at the first end, so run is called at most once for a
  // press.
  const listening = new AbortController();
  const end = (event: Event) => {
    // These two end the press without asking isEnd: after a blur the matching keyup may never
    // arrive, and the hold would stay on.
    const isCancelled = event.type === 'blur' || event.type === 'pointercancel';
    if (!isCancelled && !isEnd(event)) return;
    listening.abort();
    run(isCancelled);
  };
  for (const event of ['keyup', 'pointerup', 'blur', 'pointercancel']) {
    window.addEventListener(event, end, { signal: listening.signal });
  }
}

/** The keys that play, skip and step. Answers what to do when the picture itself is pressed. */
export function usePlaybackKeys(playback: Playback) {
  const [hold] = useState(() =>
    holdToFastForward({
      // Read through a function because the hold outlives a render and the element may be another
      // by then.
      readVideo: () => playback.video,
      rate: fastForwardRate,
      onFastForward: () => usage.capture('FAST_FORWARD_USED'),
    }),
  );
  // Leaving the page in the middle of a press must not leave the hold running.
  useEffect(() => () => hold.cancel(), [hold]);
  const press = (isEnd: (event: Event) => boolean) => {
    hold.press();
    whenReleased(isEnd, (isCancelled) => (isCancelled ? hold.cancel() : hold.release()));
  };
  const step = (direction: 1 | -1) => {
    // Without an engine there is nothing to step, and the key does nothing.
    const engine = playback.seekEngine();
    if (engine) stepFrame(engine, direction);
  };
  // Compares the physical key, so letting go of some other key meanwhile doesn't end the press.
  useShortcut('playback.playPause', ({ code }) =>
    press((event) => event instanceof KeyboardEvent && event.code === code),
  );
  useShortcut('playback.seekBack', () => playback.seekBy(-skipSeconds), { repeats: true });
  useShortcut('playback.seekForward', () => playback.seekBy(skipSeconds), { repeats: true });
  useShortcut('playback.frameBack', () => step(-1), { repeats: true });
  useShortcut('playback.frameForward', () => step(1), { repeats: true });
  return () => press(({ type }) => type === 'pointerup');
}

import { useEffect, useState } from 'react';
import { useGameState } from '../../app/app-state.ts';
import { client } from '../../app/rpc/procedures.ts';
import { usage } from '../../usage/usage.ts';
import { Playback } from './playback.ts';
import { Playhead } from './playhead.ts';
import { useVideoHolder } from './video-holder.ts';

/** The video of a page and its time, for as long as the page is open. */
export function usePagePlayback() {
  const holder = useVideoHolder();
  const [{ playback, playhead }] = useState(() => {
    const made = new Playback(holder, {
      capture: (event, properties) => usage.capture(event, properties),
      readFrameTimes: (path) => client.video.frameTimes.query({ path }),
    });
    return { playback: made, playhead: new Playhead(made) };
  });
  useEffect(() => {
    const stops = [playback.start(), playhead.start()];
    return () => {
      for (const stop of stops) stop();
    };
  }, [playback, playhead]);
  const isInTray = useGameState.useSelect((state) => state?.minimizedToTray ?? false);
  // It would go on unseen, beside the game that is opened next.
  useEffect(() => {
    if (isInTray) playback.video?.pause();
  }, [playback, isInTray]);
  return { playback, playhead };
}

import { useEffect, useState } from 'react';
import { useLocation } from 'react-router';
import { useShortcut } from '../../keys/use-shortcut.ts';
import { usage } from '../../usage/usage.ts';
import { ReplayViewModel } from './replay-view.ts';

type Options = {
  videoPath: string;
  hasReplay: boolean;
  /** Without a recording to look at the board is all there is. */
  hasPicture: boolean;
};

/** The page's view, and the keys that change it. */
export function useReplayView({ videoPath, hasReplay, hasPicture }: Options): ReplayViewModel {
  const [model] = useState(
    () => new ReplayViewModel(() => ({ capture: (event, properties) => usage.capture(event, properties) })),
  );
  const { search } = useLocation();
  const opensFull = !hasPicture || new URLSearchParams(search).get('replay') === 'full';
  useEffect(() => {
    if (opensFull) model.restore({ shown: true, mode: 'full', board: '2d' });
    else model.restore({ mode: 'overlay' });
  }, [model, videoPath, opensFull]);
  const enabled = hasReplay && hasPicture;
  useShortcut('view.toggleMapMode', () => model.toggleMapMode(), { enabled });
  useShortcut('view.toggleReplay', () => model.toggleReplay(), { enabled });
  return model;
}

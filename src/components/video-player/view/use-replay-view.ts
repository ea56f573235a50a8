import { useState } from 'react';
import { usage } from '../../usage/usage.ts';
import { ReplayViewModel } from './replay-view.ts';

export function useReplayView(): ReplayViewModel {
  const [model] = useState(
    () => new ReplayViewModel(() => ({ capture: (event, properties) => usage.capture(event, properties) })),
  );
  return model;
}

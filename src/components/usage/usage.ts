import { client } from '../app/rpc/procedures.ts';
import { UsageEvents } from './usage-events.ts';

/** Tells which features are used, where the build has a service that listens. */
export const usage = new UsageEvents({
  // A lost event is nobody's trouble.
  send: (event) => void client.analytics.capture.mutate(event).catch(() => {}),
  now: () => Date.now(),
});

addEventListener('pagehide', () => usage.flush());
document.addEventListener('visibilitychange', () => document.hidden && usage.flush());

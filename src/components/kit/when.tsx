import { useSyncExternalStore } from 'react';
import { formatDate, startOfDay } from '../../shared/format-date.ts';

const lookEveryMs = 60_000;

function followDay(look: () => void) {
  const timer = setInterval(look, lookEveryMs);
  return () => clearInterval(timer);
}
const today = () => startOfDay(Date.now());

/** When something was. The window may stay open for days: what was "Today" must not stay so. */
export const When = ({ timeMs }: { timeMs: number }) => formatDate(timeMs, useSyncExternalStore(followDay, today));

type Limits = {
  /** For the whole run. */
  timeoutMs?: number;
  /** Between two signs of life. */
  stallMs?: number;
};

export type TimeLimits = {
  /** A sign of life. */
  moved(): void;
  hold(): void;
  /** Begins anew after `hold`. */
  start(): void;
};

export function watchTime(
  { timeoutMs, stallMs }: Limits,
  giveUp: (reason: 'timeout' | 'stalled', message: string) => void,
): TimeLimits {
  let timeout: NodeJS.Timeout | undefined;
  let stall: NodeJS.Timeout | undefined;
  const hold = () => {
    clearTimeout(timeout);
    clearTimeout(stall);
  };
  const start = () => {
    hold();
    if (timeoutMs) timeout = setTimeout(giveUp, timeoutMs, 'timeout', `took longer than ${timeoutMs / 1000} s`);
    if (stallMs) stall = setTimeout(giveUp, stallMs, 'stalled', `made no progress for ${stallMs / 1000} s`);
  };
  start();
  return { moved: () => void stall?.refresh(), hold, start };
}

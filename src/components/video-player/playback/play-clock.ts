type Scheduler = { request(run: () => void): number; cancel(id: number): void; nowMs(): number };

type PlayClockOptions = {
  readTime(): number;
  isPlaying(): boolean;
  /** Every frame: for what moves with the picture. */
  onVisualTime(seconds: number): void;
  /** Now and then: for what is drawn anew with it. */
  onStateTime(seconds: number): void;
  stateIntervalMs: number;
  scheduler?: Scheduler;
};

const frames: Scheduler = {
  request: (run) => requestAnimationFrame(run),
  cancel: (id) => cancelAnimationFrame(id),
  nowMs: () => performance.now(),
};

/** Tells the time of a playing video. */
export function playClock(options: PlayClockOptions) {
  const { readTime, isPlaying, onVisualTime, onStateTime, stateIntervalMs, scheduler = frames } = options;
  let frame: number | undefined;
  let lastStateMs = -Infinity;
  let isDisposed = false;

  function publish(force = false) {
    const seconds = readTime();
    if (isDisposed || !Number.isFinite(seconds)) return;
    onVisualTime(seconds);
    const nowMs = scheduler.nowMs();
    if (!force && nowMs - lastStateMs < stateIntervalMs) return;
    lastStateMs = nowMs;
    onStateTime(seconds);
  }
  function run() {
    frame = undefined;
    if (isDisposed || !isPlaying()) return;
    publish();
    frame = scheduler.request(run);
  }
  function cancel() {
    if (frame !== undefined) scheduler.cancel(frame);
    frame = undefined;
  }
  return {
    publish,
    start() {
      if (isDisposed) return;
      cancel();
      publish(true);
      frame = scheduler.request(run);
    },
    stop(publishLast = true) {
      cancel();
      if (publishLast) publish(true);
    },
    dispose() {
      cancel();
      isDisposed = true;
    },
  };
}

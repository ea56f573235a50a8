const ringSize = 240;
const pauseMs = 1000;

/** Intervals between painted frames, for the whole page. */
export class FrameStatistics {
  readonly intervalsMs = new Float64Array(ringSize);
  next = 0;
  total = 0;
  longFrames = 0;
  /** Smoothed; 0 until two frames followed each other. */
  framesPerSecond = 0;
  private lastMs = 0;
  private listening = false;
  private readonly isFocused: () => boolean;

  constructor(isFocused = () => typeof document === 'undefined' || (!document.hidden && document.hasFocus())) {
    this.isFocused = isFocused;
  }

  /** How many of `intervalsMs` are filled. */
  get count() {
    return Math.min(this.total, ringSize);
  }

  /** `expectedMs` is the period at which the board paints; without it no frame counts as long. */
  record(timestampMs: number, expectedMs = 0) {
    this.listen();
    if (!this.isFocused()) {
      this.lastMs = 0;
      return;
    }
    const interval = timestampMs - this.lastMs;
    if (this.lastMs && interval > 0 && interval < pauseMs) {
      this.intervalsMs[this.next] = interval;
      this.next = (this.next + 1) % ringSize;
      this.total++;
      const rate = 1000 / interval;
      this.framesPerSecond = this.framesPerSecond ? this.framesPerSecond * 0.9 + rate * 0.1 : rate;
      if (expectedMs && interval > 1.5 * expectedMs) this.longFrames++;
    }
    this.lastMs = timestampMs;
  }

  private listen() {
    if (this.listening || typeof document === 'undefined') return;
    this.listening = true;
    const restart = () => (this.lastMs = 0);
    document.addEventListener('visibilitychange', restart);
    window.addEventListener('focus', restart);
    window.addEventListener('blur', restart);
  }
}

export const frameStatistics = new FrameStatistics();

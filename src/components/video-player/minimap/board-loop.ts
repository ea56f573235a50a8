import { framePacer } from './frame-pacer.ts';
import { frameStatistics } from './frame-statistics.ts';

/** Paints at a steady rate while there is a reason to, and rests otherwise. */
export class BoardLoop {
  private frame = 0;
  private readonly pacer = framePacer();
  private readonly paint: (timestampMs: number) => boolean;

  /** `paint` answers whether the next picture will be another one. */
  constructor(paint: (timestampMs: number) => boolean) {
    this.paint = paint;
  }

  get isRunning() {
    return this.frame !== 0;
  }

  readonly wake = () => {
    this.frame ||= requestAnimationFrame(this.next);
  };

  stop() {
    cancelAnimationFrame(this.frame);
    this.frame = 0;
  }

  dispose() {
    this.stop();
    this.pacer.dispose();
  }

  private readonly next = (timestampMs: number) => {
    this.frame = requestAnimationFrame(this.next);
    if (!this.pacer.shouldPaint(timestampMs)) return;
    const targetHz = this.pacer.targetHz();
    frameStatistics.record(timestampMs, targetHz && 1000 / targetHz);
    if (!this.paint(timestampMs)) this.stop();
  };
}

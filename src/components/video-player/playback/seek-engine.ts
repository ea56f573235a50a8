import { type FrameTimes, frameIndexAt, listedFrameAt, stepFrame } from '../../../shared/replay/frame-times.ts';

/** No frame is on screen for longer: past this the picture stands, whatever the element says. */
export const longestFrameSeconds = 0.1;

/** Seeks one video element, and knows which of its frames is on screen. */
export class SeekEngine {
  /** When its frames show; without them a frame step has to feel its way. */
  frameTimes: FrameTimes | undefined;
  readonly video: HTMLVideoElement;
  private painted: { seconds: number; atMs: number } | undefined;
  private target: number | undefined;
  private queued: number | undefined;
  private callback: number;
  private onSeeked: (() => void) | undefined;
  private readonly onChange: () => void;

  constructor(video: HTMLVideoElement, onChange: () => void) {
    this.video = video;
    this.onChange = onChange;
    // Warmed up: it is on its way already.
    if (video.seeking) this.target = video.currentTime;
    this.callback = video.requestVideoFrameCallback(this.takeFrame);
    video.addEventListener('seeking', this.loseFrame);
    video.addEventListener('seeked', this.settle);
    video.addEventListener('loadeddata', this.settleAtStart);
    video.addEventListener('emptied', this.forget);
  }

  dispose() {
    this.video.cancelVideoFrameCallback(this.callback);
    this.video.removeEventListener('seeking', this.loseFrame);
    this.video.removeEventListener('seeked', this.settle);
    this.video.removeEventListener('loadeddata', this.settleAtStart);
    this.video.removeEventListener('emptied', this.forget);
    this.forget();
  }

  /** Where a seek under way will end. */
  pendingTarget() {
    return this.target;
  }

  /** The time of the frame last painted, in video seconds. */
  paintedSeconds() {
    return this.painted?.seconds;
  }

  /** The moment on screen. Between two frames of a playing video it runs on. */
  now(): number {
    const { video, painted } = this;
    if (this.target !== undefined || !painted || video.seeking) return this.target ?? video.currentTime;
    if (video.paused) return painted.seconds;
    const sinceSeconds = ((performance.now() - painted.atMs) / 1000) * video.playbackRate;
    return painted.seconds + Math.min(Math.max(0, sinceSeconds), longestFrameSeconds * video.playbackRate);
  }

  /** While one seek is under way only the last of those that follow counts: dragging would show no picture at all. */
  seek(seconds: number, onSeeked?: () => void) {
    const { video } = this;
    const end = Number.isFinite(video.duration) ? video.duration : Infinity;
    const target = Math.min(Math.max(0, seconds), end);
    // A pointer that is held still asks again and again.
    if (target === this.target && !onSeeked) return;
    const isThere = !video.seeking && video.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA;
    if (isThere && video.currentTime === target) return onSeeked?.();
    this.target = target;
    this.onSeeked = onSeeked;
    this.loseFrame();
    if (video.seeking) this.queued = target;
    else video.currentTime = target;
    this.onChange();
  }

  /**
   * Where to seek for the next frame in a direction: null at either end, undefined where the frames aren't known.
   */
  stepTime(direction: 1 | -1): number | null | undefined {
    const { frameTimes, video, target, painted } = this;
    if (!frameTimes?.length) return undefined;
    // Taken for the place of a seek, the time of a frame that came early would mean the one before.
    const isPainted = target === undefined && painted !== undefined;
    const frame = isPainted
      ? listedFrameAt(frameTimes, painted.seconds)
      : frameIndexAt(frameTimes, target ?? video.currentTime);
    for (let delta: number = direction; ; delta += direction) {
      const seconds = stepFrame(frameTimes, frame, delta);
      if (seconds === undefined) return null;
      // Of two frames at nearly one time a seek shows the later: the way back has to pass over the earlier.
      if (!isPainted || direction > 0 || seconds < painted.seconds) return seconds;
    }
  }

  private readonly takeFrame = (nowMs: number, { mediaTime }: VideoFrameCallbackMetadata) => {
    const { video } = this;
    this.callback = video.requestVideoFrameCallback(this.takeFrame);
    // On a busy machine the picture from before a seek may be announced after it.
    if (video.paused && Math.abs(mediaTime - video.currentTime) > longestFrameSeconds) return;
    this.painted = { seconds: mediaTime, atMs: nowMs };
    // The frame that a seek led to may come after its last event.
    if (video.paused) this.onChange();
  };

  /** The frame on screen says nothing about where the seek leads. */
  private readonly loseFrame = () => {
    this.painted = undefined;
  };

  private readonly settle = () => {
    const { queued, onSeeked } = this;
    this.queued = undefined;
    if (queued === undefined) {
      this.target = this.onSeeked = undefined;
      onSeeked?.();
    } else this.video.currentTime = queued;
    this.onChange();
  };

  /** A place asked for before the file was open needs no seek when it is the beginning. */
  private readonly settleAtStart = () => {
    if (!this.video.seeking) this.settle();
  };

  private readonly forget = () => {
    this.painted = this.target = this.queued = this.onSeeked = undefined;
  };
}

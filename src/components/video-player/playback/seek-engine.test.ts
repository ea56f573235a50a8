/*
 * Drives a SeekEngine with a pretend video element, whose events and frames are sent by hand, so
 * that a picture can come late or out of turn. One test follows a seek from the request to the
 * painted frame; the other steps through an uneven list of frames to its end and back.
 */
import { afterAll, expect, test, vi } from 'vitest';
import { frameTimesOf } from '../../../shared/replay/frame-times.ts';
import { SeekEngine } from './seek-engine.ts';

// The engine reads this constant from the global scope when it seeks, and outside a browser the
// name would not exist.
vi.stubGlobal('HTMLMediaElement', { HAVE_CURRENT_DATA: 2 });
afterAll(() => vi.unstubAllGlobals());

/** A paused element whose frames come when the test says so. */
function pausedVideo() {
  let onFrame: VideoFrameRequestCallback = () => {};
  const video = Object.assign(new EventTarget(), {
    paused: true,
    seeking: false,
    readyState: 0,
    currentTime: 0,
    duration: NaN,
    playbackRate: 1,
    // The engine asks again from within each callback, so keeping the last function is enough for
    // paint to reach it.
    requestVideoFrameCallback: (run: VideoFrameRequestCallback) => ((onFrame = run), 1),
    cancelVideoFrameCallback() {},
  });
  return {
    video,
    tell: (event: string, changes = {}) => {
      Object.assign(video, changes);
      video.dispatchEvent(new Event(event));
    },
    paint: (mediaTime: number) => onFrame(0, { mediaTime } as VideoFrameCallbackMetadata),
  };
}

test('tells the time of the picture that a seek led to, however late it comes', () => {
  const { video, tell, paint } = pausedVideo();
  const onChange = vi.fn();
  const engine = new SeekEngine(video as unknown as HTMLVideoElement, onChange);
  engine.seek(12);
  tell('seeking', { seeking: true, readyState: 1, duration: 60 });
  // At 0 the frame is 12 seconds from currentTime, more than the 0.1 a paused video is allowed, so
  // the engine drops it.
  paint(0);
  expect(engine.now()).toBe(12);
  tell('seeked', { seeking: false, readyState: 4 });
  expect(engine.now()).toBe(12);
  // Still the picture from before.
  paint(0);
  expect(engine.now()).toBe(12);
  onChange.mockClear();
  // Only 0.02 seconds from the place sought, so this frame is taken, and its own time replaces the
  // 12.
  paint(11.98);
  expect(engine.now()).toBe(11.98);
  expect(onChange).toHaveBeenCalled();
});

test('steps show every frame of a video, also those that come a little early', () => {
  const { video, tell, paint } = pausedVideo();
  const engine = new SeekEngine(video as unknown as HTMLVideoElement, () => {});
  const listMs = [0, 17, 33, 50, 64, 83, 98, 117];
  engine.frameTimes = frameTimesOf(listMs);
  tell('loadeddata', { readyState: 4 });
  paint(0);
  // Answers a seek as a player would, with the last listed frame that starts at or before
  // currentTime.
  const step = (direction: 1 | -1) => {
    engine.seek(engine.stepTime(direction)!);
    const shownMs = listMs.findLast((ms) => ms / 1000 <= video.currentTime)!;
    tell('seeked');
    paint(shownMs / 1000);
    return shownMs;
  };
  const others = listMs.slice(1);
  expect(others.map(() => step(1))).toEqual(others);
  expect(engine.stepTime(1)).toBeNull();
  expect(others.map(() => step(-1))).toEqual(listMs.slice(0, -1).toReversed());
});

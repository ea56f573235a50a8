/*
 * Runs swapVideo on a pretend element under fake timers and gathers in one list what it tells: the
 * completion event and the key given to onDone. The cases cover a swap that ends by a seek, by its
 * timer or by an error, and one that is given up.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { swapCompleteEvent, swapVideo } from './swap-video.ts';

beforeEach(() => {
  vi.useFakeTimers();
  // swapVideo compares readyState with this to choose between acting at once and waiting for
  // loadedmetadata.
  vi.stubGlobal('HTMLMediaElement', { HAVE_METADATA: 1 });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

function pretendVideo(readyState: number) {
  const video = Object.assign(new EventTarget(), {
    readyState,
    duration: 100,
    currentTime: 0,
    playbackRate: 1,
    dataset: {} as Record<string, string>,
    play: vi.fn(async () => {}),
    pause: vi.fn(),
  });
  const told: string[] = [];
  video.addEventListener(swapCompleteEvent, () => told.push('complete'));
  const swap = (time: number) =>
    swapVideo(video as unknown as HTMLVideoElement, { key: 'b', time, rate: 2, playing: true }, (key) =>
      told.push(key),
    );
  return { video, told, swap };
}

// From currentTime 0, a target of 50 needs a seek and gets the 250 ms limit; 0.004 is within the
// 0.005 tolerance, so no seek is made and a timer of 0 ms ends the swap.
test.each([
  { name: 'as soon as it has sought', time: 50, event: 'seeked', afterMs: 0 },
  { name: 'after 250 ms at the latest', time: 50, afterMs: 250 },
  { name: 'at once where it already is', time: 0.004, afterMs: 1 },
])('a swap is over $name', ({ time, event, afterMs }) => {
  const { video, told, swap } = pretendVideo(1);
  swap(time);
  expect([told, video.dataset.swapSeekPending]).toEqual([[], '1']);
  if (event) video.dispatchEvent(new Event(event));
  vi.advanceTimersByTime(afterMs);
  expect(told).toEqual(['complete', 'b']);
  expect(video.dataset.swapSeekPending).toBeUndefined();
  // Where seeked came first, the 250 ms timer would still be due here: the swap has to clear it,
  // or both entries would come twice.
  vi.advanceTimersByTime(1000);
  expect(told).toHaveLength(2);
});

test('a swap waits for the file, and ends with it when it cannot be opened', () => {
  const { video, told, swap } = pretendVideo(0);
  swap(200);
  expect(video.currentTime).toBe(0);
  video.dispatchEvent(new Event('loadedmetadata'));
  // The 200 asked for lies past the duration of 100 and is held to it.
  expect([video.currentTime, video.playbackRate]).toEqual([100, 2]);
  const broken = pretendVideo(0);
  broken.swap(200);
  broken.video.dispatchEvent(new Event('error'));
  expect(broken.told).toEqual(['b']);
  const given = pretendVideo(0);
  // Calls the returned function straight away, which takes the listeners off: the metadata that
  // follows must neither seek nor tell anything.
  given.swap(200)();
  given.video.dispatchEvent(new Event('loadedmetadata'));
  expect([told, given.told, given.video.dataset]).toEqual([[], [], {}]);
});

import { clampToLength } from './warm-up.ts';

/** Where and how another recording of the same match goes on. */
export type SwapState = { key: string; /** Seconds. */ time: number; rate: number; playing: boolean };

/** Told to the element once it shows the right moment. */
export const swapCompleteEvent = 'tolvanex:swap-complete';

const closeEnoughSeconds = 0.005;
/** A seek that takes longer is shown as it comes. */
const longestSeekMs = 250;

/** Brings an element to where the last one was. `onDone` gets the state's key. Answers how to give up. */
export function swapVideo(video: HTMLVideoElement, state: SwapState, onDone: (key: string) => void): () => void {
  const { key, time, rate, playing } = state;
  const waiting = new AbortController();
  const { signal } = waiting;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const finish = (applied: boolean) => {
    waiting.abort();
    clearTimeout(timer);
    delete video.dataset.swapSeekPending;
    if (applied) video.dispatchEvent(new Event(swapCompleteEvent));
    onDone(key);
  };
  const apply = () => {
    video.dataset.swapSeekPending = '1';
    const target = clampToLength(video, time);
    const seeks = Math.abs(video.currentTime - target) > closeEnoughSeconds;
    if (seeks) {
      video.addEventListener('seeked', () => finish(true), { once: true, signal });
      video.currentTime = target;
    }
    video.playbackRate = Number.isFinite(rate) && rate > 0 ? rate : 1;
    if (playing) void video.play().catch(() => {});
    else video.pause();
    timer = setTimeout(finish, seeks ? longestSeekMs : 0, true);
  };
  if (video.readyState >= HTMLMediaElement.HAVE_METADATA) apply();
  else {
    video.dataset.swapSeekPending = '1';
    video.addEventListener('loadedmetadata', apply, { once: true, signal });
    video.addEventListener('error', () => finish(false), { once: true, signal });
  }
  return () => {
    waiting.abort();
    clearTimeout(timer);
    delete video.dataset.swapSeekPending;
  };
}

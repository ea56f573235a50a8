import { createVideo, playPath, preloadedVideos } from './video-elements.ts';

/** Long enough to get from a match's row to its page. */
const keptMs = 15_000;
/** Seeking again for less would only cost time. */
const closeEnoughSeconds = 0.25;

type Slot = { path: string; video: HTMLVideoElement; timer: ReturnType<typeof setTimeout>; seconds: number };

let slot: Slot | undefined;

const knowsLength = (video: HTMLVideoElement) => video.readyState >= HTMLMediaElement.HAVE_METADATA;

export const clampToLength = (video: HTMLVideoElement, seconds: number) =>
  Number.isFinite(video.duration) && video.duration > 0 ? Math.min(seconds, video.duration) : seconds;

function release() {
  if (!slot) return;
  const { video, timer } = slot;
  clearTimeout(timer);
  slot = undefined;
  preloadedVideos.delete(video);
  playPath(video, undefined);
}

/** Opens a match that will probably be watched next, at the place where it will be. */
export function warmUpVideo(path: string | undefined, seconds: number) {
  if (!path || !Number.isFinite(seconds)) return;
  const target = Math.max(0, seconds);
  if (slot?.path === path) {
    const { video } = slot;
    slot.seconds = target;
    clearTimeout(slot.timer);
    slot.timer = setTimeout(release, keptMs);
    if (!knowsLength(video)) return;
    const clamped = clampToLength(video, target);
    if (Math.abs(video.currentTime - clamped) > closeEnoughSeconds) video.currentTime = clamped;
    return;
  }
  release();
  const video = createVideo();
  const warmed: Slot = { path, video, timer: setTimeout(release, keptMs), seconds: target };
  video.addEventListener(
    'loadedmetadata',
    () => {
      if (slot === warmed && warmed.seconds > 0) video.currentTime = clampToLength(video, warmed.seconds);
    },
    { once: true },
  );
  slot = warmed;
  preloadedVideos.add(video);
  playPath(video, path);
}

/** The element that was warmed up for this path, for whoever shows it now. */
export function takeWarmVideo(path: string | undefined): HTMLVideoElement | undefined {
  if (!slot || slot.path !== path) return undefined;
  const { video, timer } = slot;
  clearTimeout(timer);
  slot = undefined;
  preloadedVideos.delete(video);
  return video;
}

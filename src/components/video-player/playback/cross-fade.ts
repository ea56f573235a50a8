import { discardVideo } from './video-elements.ts';

/** The fading picture leaves the page this long after it has begun to fade. */
const fadeMs = 140;
/** A new picture that never comes must not keep the old one on screen. */
const longestWaitMs = 400;

const hasPicture = (video: HTMLVideoElement) => video.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA;

export type Fade = {
  readonly video: HTMLVideoElement;
  /** It still waits for the new picture. */
  isWaiting(): boolean;
  /** Forgets the wait and leaves the element where it is. */
  cancel(): void;
  /** Removes the element now. */
  drop(): void;
};

type FadeOptions = { container: HTMLElement; from: HTMLVideoElement; to: HTMLVideoElement; previous?: Fade };

/** Lets the last match's picture lie over the next one until that has something to show. */
export function crossFade({ container, from, to, previous }: FadeOptions): Fade | undefined {
  let fading = from;
  if (previous?.isWaiting()) {
    previous.cancel();
    if (hasPicture(from)) discardVideo(previous.video);
    else {
      discardVideo(from);
      fading = previous.video;
    }
  } else previous?.drop();
  if (!container.contains(fading)) {
    discardVideo(fading);
    return undefined;
  }
  fading.pause();
  Object.assign(fading.style, {
    position: 'absolute',
    inset: '0',
    zIndex: '1',
    pointerEvents: 'none',
    transition: `opacity ${fadeMs}ms ease-out`,
  });
  return startFade(fading, to);
}

function startFade(video: HTMLVideoElement, to: HTMLVideoElement): Fade {
  let isWaiting = true;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let frame = 0;
  let shownFrame = 0;
  const stopWaiting = () => {
    isWaiting = false;
    clearTimeout(timer);
    cancelAnimationFrame(frame);
    to.cancelVideoFrameCallback(shownFrame);
  };
  const start = () => {
    if (!isWaiting) return;
    stopWaiting();
    video.style.opacity = '0';
    timer = setTimeout(discardVideo, fadeMs, video);
  };
  if (hasPicture(to) || !to.hasAttribute('src')) frame = requestAnimationFrame(start);
  else {
    shownFrame = to.requestVideoFrameCallback(start);
    timer = setTimeout(start, longestWaitMs);
  }
  return {
    video,
    isWaiting: () => isWaiting,
    cancel: stopWaiting,
    drop() {
      stopWaiting();
      discardVideo(video);
    },
  };
}

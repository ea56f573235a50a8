/** A shorter press plays or pauses. */
const holdMs = 300;
/** Sound at that speed is a hint, not something to listen to. */
const fastVolume = 0.1;

type Scheduler = { after(ms: number, run: () => void): () => void };

type Held = Pick<HTMLVideoElement, 'playbackRate' | 'volume' | 'paused'>;
type Video = Held & Pick<HTMLVideoElement, 'play' | 'pause'>;

type Options = { readVideo(): Video | null; rate: number; onFastForward(): void; scheduler?: Scheduler };

const timers: Scheduler = {
  after(ms, run) {
    const timer = setTimeout(run, ms);
    return () => clearTimeout(timer);
  },
};

/** One key or button: a short press plays or pauses, a long one runs ahead while it lasts. */
export function holdToFastForward({ readVideo, rate, onFastForward, scheduler = timers }: Options) {
  let isHeld = false;
  let cancelStart = () => {};
  let before: (Held & { video: Video }) | undefined;

  const play = (video: Video) => void video.play().catch(() => {});

  function start() {
    const video = readVideo();
    if (!isHeld || !video) return;
    const { playbackRate, volume, paused } = video;
    before = { video, playbackRate, volume, paused };
    onFastForward();
    video.playbackRate = rate;
    video.volume = fastVolume;
    if (paused) play(video);
  }
  function release(toggle = true) {
    cancelStart();
    if (!isHeld) return;
    isHeld = false;
    if (before) {
      const { video, playbackRate, volume, paused } = before;
      before = undefined;
      video.playbackRate = playbackRate;
      video.volume = volume;
      if (paused) video.pause();
      return;
    }
    const video = toggle && readVideo();
    if (!video) return;
    if (video.paused) play(video);
    else video.pause();
  }
  return {
    press() {
      if (isHeld) return;
      isHeld = true;
      cancelStart = scheduler.after(holdMs, start);
    },
    release,
    cancel: () => release(false),
  };
}

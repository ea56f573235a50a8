import { useSyncExternalStore } from 'react';
import { frameTimesOf } from '../../../shared/replay/frame-times.ts';
import { remembered } from '../../app/window-memory.ts';
import type { UsageKey } from '../../usage/usage-events.ts';
import { SeekEngine } from './seek-engine.ts';
import type { VideoHolder } from './video-holder.ts';

export type PlaybackState = {
  isPlaying: boolean;
  /** 0 while it isn't known. */
  durationSeconds: number;
  rate: number;
  volume: number;
  muted: boolean;
  /** `noPicture`: it can be heard but not seen here. */
  trouble?: 'noPicture' | 'failed';
};

type Needs = {
  capture(event: UsageKey, properties?: Record<string, unknown>): void;
  /** When the frames of a library file show, in ms; null for a file without such a list. */
  readFrameTimes(path: string): Promise<ArrayLike<number> | null | undefined>;
};

const atRest: PlaybackState = { isPlaying: false, durationSeconds: 0, rate: 1, volume: 1, muted: false };

const events = [
  'play',
  'pause',
  'ended',
  'durationchange',
  'loadedmetadata',
  'loadeddata',
  'ratechange',
  'volumechange',
  'error',
  'emptied',
];

/** As loud as the last match was. */
const sound = remembered('tolvanex.sound.v1', { volume: 1 });

const knownDuration = ({ duration }: HTMLVideoElement) => (Number.isFinite(duration) ? duration : 0);

function troubleOf(video: HTMLVideoElement): PlaybackState['trouble'] {
  if (video.error) return 'failed';
  const isRead = video.readyState >= HTMLMediaElement.HAVE_METADATA;
  return isRead && video.videoWidth === 0 ? 'noPicture' : undefined;
}

/** What the page's buttons, keys and marks act on: the video that plays, whichever element that is. */
export class Playback {
  readonly holder: VideoHolder;
  private engine: SeekEngine | undefined;
  private state = atRest;
  private readonly listeners = new Set<() => void>();
  private readonly needs: Needs;

  constructor(holder: VideoHolder, needs: Needs) {
    this.holder = holder;
    this.needs = needs;
  }

  /** Follows the page's element until the answer is called. */
  start() {
    return this.holder.subscribe((video) => this.follow(video));
  }

  readonly get = () => this.state;

  /** Hears of every change of state and of every seek. */
  readonly subscribe = (listener: () => void) => {
    this.listeners.add(listener);
    return () => {
      this.listeners.delete(listener);
    };
  };

  get video() {
    return this.engine?.video ?? null;
  }

  /** The moment on screen, in video seconds. */
  readonly now = () => this.engine?.now() ?? 0;

  seekEngine() {
    return this.engine;
  }

  readonly seek = (seconds: number) => {
    if (Number.isFinite(seconds)) this.engine?.seek(seconds);
  };

  readonly seekBy = (seconds: number) => {
    const { engine } = this;
    if (!engine) return;
    this.seek((engine.pendingTarget() ?? engine.video.currentTime) + seconds);
    this.needs.capture('VIDEO_SEEK', { seconds });
  };

  play() {
    // Refused where the page was opened without a click: the button still says "Play".
    void this.video?.play().catch(() => {});
  }

  readonly togglePlay = () => {
    const { video } = this;
    if (!video) return;
    if (video.paused) this.play();
    else video.pause();
  };

  setRate(rate: number) {
    if (this.video) this.video.playbackRate = rate;
    this.needs.capture('VIDEO_RATE_CHANGE', { rate });
  }

  /** While the slider is held. */
  hearAt(volume: number) {
    if (this.video) Object.assign(this.video, { volume, muted: volume === 0 });
  }

  setVolume(volume: number) {
    sound.set({ volume });
    this.hearAt(volume);
  }

  private follow(video: HTMLVideoElement | null) {
    if (video === this.video) return;
    const last = this.engine;
    if (last) {
      for (const event of events) last.video.removeEventListener(event, this.onMediaEvent);
      last.dispose();
    }
    this.engine = video ? new SeekEngine(video, () => this.tell()) : undefined;
    if (video) {
      const { volume } = sound.get();
      Object.assign(video, { volume, muted: volume === 0 });
      for (const event of events) video.addEventListener(event, this.onMediaEvent);
    }
    this.read();
  }

  private readonly onMediaEvent = ({ type }: Event) => {
    if (type === 'play') this.needs.capture('VIDEO_PLAY');
    if (type === 'pause') this.needs.capture('VIDEO_PAUSE');
    // Not before the first picture: both read the same disk.
    if (type === 'loadeddata') void this.learnFrames();
    this.read();
  };

  private async learnFrames() {
    const { engine } = this;
    const path = engine?.video.dataset.videoPath;
    if (!engine || !path) return;
    const times = await this.needs.readFrameTimes(path).catch(() => undefined);
    if (engine.video.dataset.videoPath === path) engine.frameTimes = frameTimesOf(times);
  }

  private read() {
    const { video } = this;
    this.state = video
      ? {
          isPlaying: !video.paused,
          durationSeconds: knownDuration(video),
          rate: video.playbackRate,
          volume: video.volume,
          muted: video.muted,
          trouble: troubleOf(video),
        }
      : atRest;
    this.tell();
  }

  private tell() {
    for (const listener of Array.from(this.listeners)) listener();
  }
}

export const usePlayback = <Part>(playback: Playback, select: (state: PlaybackState) => Part) =>
  useSyncExternalStore(playback.subscribe, () => select(playback.get()));

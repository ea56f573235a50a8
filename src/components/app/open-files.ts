import type { FileHolds } from '../../shared/records/file-holds.ts';

type Needs = {
  /** All elements that may have a file open, those outside the page too. */
  videos(): Iterable<HTMLVideoElement>;
  /** Marks the elements that get no file for now. */
  released: Pick<WeakSet<HTMLVideoElement>, 'add' | 'delete'>;
  /** The `src` of an element that plays this file. */
  addressOf(videoPath: string): string;
  /** Gives the element the match that it shows. */
  play(video: HTMLVideoElement, videoPath: string | undefined): void;
};

type Kept = {
  video: HTMLVideoElement;
  src: string;
  videoPath: string | undefined;
  time: number;
  rate: number;
  playing: boolean;
};

function recordOf(video: HTMLVideoElement, src: string): Kept {
  const { currentTime: time, playbackRate, paused, dataset } = video;
  const rate = Number.isFinite(playbackRate) && playbackRate > 0 ? playbackRate : 1;
  return { video, src, videoPath: dataset.videoPath, time, rate, playing: !paused };
}

let reads = 0;

/** The same file under a name of its own: browsers keep what they have read of an address, and would mix old with new. */
function addressToReadAnew(src: string) {
  const plain = src.replace(/[#&]read=\d+$/, '');
  return `${plain}${plain.includes('#') ? '&' : '#'}read=${++reads}`;
}

/** Lets go of files that the main process replaces or deletes, and goes on playing once it is done. */
export class OpenFiles {
  private readonly held = new Map<string, Kept[]>();
  /** Elements that have their file again but haven't opened it yet. */
  private readonly opening = new Map<HTMLVideoElement, { record: Kept; stop(): void }>();
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  take({ videoPaths }: FileHolds) {
    for (const [path, kept] of this.held) {
      if (videoPaths.includes(path)) continue;
      this.held.delete(path);
      for (const record of kept) this.restore(record);
    }
    for (const path of videoPaths) if (!this.held.has(path)) this.held.set(path, this.release(path));
  }

  private release(path: string): Kept[] {
    const address = this.needs.addressOf(path);
    const kept: Kept[] = [];
    for (const video of this.needs.videos()) {
      const src = video.getAttribute('src');
      // A picture of one moment carries its time behind the number sign.
      if (src?.split('#')[0] !== address) continue;
      kept.push(this.opening.get(video)?.record ?? recordOf(video, src));
      this.opening.get(video)?.stop();
      this.needs.released.add(video);
      video.removeAttribute('src');
      // Only this closes the file.
      video.load();
    }
    return kept;
  }

  private restore(record: Kept) {
    const { video, src, videoPath, time, rate, playing } = record;
    const { videos, released, play } = this.needs;
    const isGone = !Array.from(videos()).includes(video);
    if (isGone || video.hasAttribute('src')) {
      released.delete(video);
      return;
    }
    if (video.dataset.videoPath !== videoPath) {
      // It was given another match meanwhile, whose file it couldn't open.
      released.delete(video);
      play(video, video.dataset.videoPath);
      return;
    }
    const settled = new AbortController();
    const stop = () => {
      settled.abort();
      this.opening.delete(video);
    };
    const settle = ({ type }: Event) => {
      stop();
      released.delete(video);
      if (type === 'error') return;
      video.playbackRate = rate;
      video.currentTime = time;
      // Browsers may refuse to play by themselves.
      if (playing) video.play().catch(() => {});
    };
    this.opening.set(video, { record, stop });
    for (const event of ['loadedmetadata', 'error']) video.addEventListener(event, settle, { signal: settled.signal });
    video.src = addressToReadAnew(src);
  }
}

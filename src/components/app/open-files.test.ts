/*
 * Tests how `OpenFiles` makes video elements let go of held files and gives them back afterwards.
 * Fake elements stand in for the browser's: a test changes the held paths through `hold`, fires
 * the media events by hand and then looks at address, time, speed and play state.
 */
import { expect, test } from 'vitest';
import { OpenFiles } from './open-files.ts';

/** As much of a video element as a hold touches. */
class FakeVideo extends EventTarget {
  dataset: { videoPath?: string };
  currentTime = 61.5;
  playbackRate = 2;
  paused = false;
  /**
   * Null stands for a missing `src` attribute, the sign that the file was let go.
   */
  private address: string | null;

  constructor(path: string) {
    super();
    this.dataset = { videoPath: path };
    this.address = `media:${path}`;
  }
  getAttribute = () => this.address;
  hasAttribute = () => this.address !== null;
  removeAttribute = () => (this.address = null);
  load() {
    // As in a browser, loading loses time, speed and play. A test can thus tell whether they were
    // put back.
    Object.assign(this, { currentTime: 0, playbackRate: 1, paused: true });
  }
  set src(address: string) {
    this.address = address;
    this.load();
  }
  play = async () => (this.paused = false);
  happens = (event: string) => this.dispatchEvent(new Event(event));
}

/**
 * Makes one element for each path, so a path given twice is open twice. Each call of `hold` passes
 * the full set of held paths; with none, everything is given back.
 */
function start(...paths: string[]) {
  const videos = paths.map((path) => new FakeVideo(path));
  const released = new Set<unknown>();
  const held = new OpenFiles({
    // Read anew at each call, so a test can take an element out of the window by shortening the
    // array.
    videos: () => videos as unknown as HTMLVideoElement[],
    released,
    addressOf: (path) => `media:${path}`,
    play: (video, path) => (video.src = `media:${path}`),
  });
  return { videos, released, hold: (...videoPaths: string[]) => held.take({ videoPaths }) };
}

/**
 * Differs in every value from what `load` leaves behind: 0, 1 and true.
 */
const asBefore = { currentTime: 61.5, playbackRate: 2, paused: false };

test('every element lets go of a held file alone, and later goes on where it was', () => {
  const { videos, released, hold } = start('a.mkv', 'b.mkv', 'a.mkv');
  hold('a.mkv');
  expect(videos.map((video) => video.getAttribute())).toEqual([null, 'media:b.mkv', null]);
  // Two of the three elements show `a.mkv`.
  expect(released.size).toBe(2);
  hold();
  videos[0]?.happens('loadedmetadata');
  // The file couldn't be opened again, so this element stays paused, yet it no longer counts as
  // released.
  videos[2]?.happens('error');
  expect(videos[0]).toMatchObject(asBefore);
  expect(videos[2]?.paused).toBe(true);
  expect(released.size).toBe(0);
});

test('a second hold before the file is open again forgets neither time nor play', () => {
  const { videos, hold } = start('a.mkv');
  hold('a.mkv');
  // The address is back but no `loadedmetadata` has come, so the element itself stands at 0. The
  // next hold must keep the 61.5 from before.
  hold();
  hold('a.mkv', 'b.mkv');
  // Frees `a.mkv` while another file remains held.
  hold('b.mkv');
  videos[0]?.happens('loadedmetadata');
  expect(videos[0]).toMatchObject(asBefore);
});

test.each([
  {
    name: 'was given another file meanwhile',
    meanwhile: (video: FakeVideo) => (video.src = 'media:c.mkv'),
    src: 'media:c.mkv',
  },
  {
    name: 'shows another match by now',
    // The address follows the path that the element has at the end of the hold: `d.mkv`, not
    // `a.mkv`.
    meanwhile: (video: FakeVideo) => (video.dataset.videoPath = 'd.mkv'),
    src: 'media:d.mkv',
  },
  { name: 'has left the window', meanwhile: (_: FakeVideo, videos: FakeVideo[]) => videos.pop(), src: null },
])('an element that $name gets nothing back', ({ meanwhile, src }) => {
  const { videos, released, hold } = start('a.mkv');
  const video = videos[0]!;
  hold('a.mkv');
  meanwhile(video, videos);
  hold();
  expect(video.getAttribute()).toBe(src);
  // Whatever happened meanwhile, no element may stay behind in the set.
  expect(released.size).toBe(0);
});

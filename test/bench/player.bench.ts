// From the click on a 2 GB match to its picture, seeks in it, and the bar of a busy match, beside a bare video element.
import { linkSync, mkdirSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { mediaAddressOf } from '../../src/shared/media-paths.ts';
import type { MatchEvent } from '../../src/shared/records/match-event.ts';
import type { Sidecar } from '../../src/shared/records/sidecar.ts';
import { BrowserApp } from '../journeys/browser-app.ts';
import { createPretendPc } from '../pretend/pretend-pc.ts';
import { runFfmpeg } from '../pretend/recording.ts';
import { figure, median } from './figure.ts';

/**
 * The finished file has at least this many bytes; whole parts are joined, so it ends up slightly
 * larger.
 */
const wantedBytes = 2 * 1024 ** 3;
const partSeconds = 20;
const openings = 7;
/** How long people hold a mouse button. */
const pressMs = 80;
/** Past this a picture won't come any more. */
const longestMs = 20_000;
/**
 * Index of use: measureSeeks makes this many presses and as many bare seeks, each pair to the same
 * moment.
 */
const seeks = 50;
const redraws = 60;

const pc = await createPretendPc();
const library = join(pc.folder, 'Matches');
mkdirSync(library);
pc.writeSettings({ onboardingComplete: true, outputPath: library });
const videoPath = join(library, 'long.mkv');

/** Like Steam's recordings: full HD, 60 frames a second, a whole picture every 2 s. The same part again and again. */
async function writeLongVideo() {
  const part = join(pc.folder, 'part.mkv');
  const picture = ['-f', 'lavfi', '-i', 'testsrc2=size=1920x1080:rate=60'];
  const sound = ['-f', 'lavfi', '-i', 'sine=sample_rate=48000'];
  const coding = ['-c:v', 'libx264', '-preset', 'ultrafast', '-b:v', '12M', '-minrate', '12M', '-maxrate', '12M'];
  // The constant rate with padding (`nal-hrd=cbr`) keeps the part at 12 Mbit/s even though the
  // test picture would shrink to far less. 120 frames between whole pictures are 2 s at 60 frames
  // a second.
  const rate = ['-bufsize', '12M', '-x264-params', 'nal-hrd=cbr', '-g', '120', '-c:a', 'aac', '-pix_fmt', 'yuv420p'];
  await runFfmpeg(['-y', ...picture, ...sound, '-t', `${partSeconds}`, ...coding, ...rate, part]);
  // 20 s at 12 Mbit/s are about 30 MB, so some 70 parts make 2 GB, roughly 24 minutes. Rounding up
  // keeps the file from falling short of wantedBytes.
  const times = Math.ceil(wantedBytes / statSync(part).size);
  // `-stream_loop` counts the repeats after the first pass, hence one less than the number of
  // parts. Copying the streams avoids encoding 24 minutes.
  await runFfmpeg(['-y', '-stream_loop', `${times - 1}`, '-i', part, '-c', 'copy', videoPath]);
  return times * partSeconds;
}

const startMs = Date.UTC(2026, 0, 5, 18);

function writeSidecar(name: string, events: MatchEvent[]) {
  const metadata = {
    id: name,
    mapName: 'de_mirage',
    ctScore: 13,
    tScore: 7,
    playerTeam: 'CT',
    timestamp: startMs,
  } as const;
  // The video starts at the same moment that the events count from, so an event lies at its
  // timestamp minus startMs in the video.
  const sidecar: Sidecar = { schemaVersion: 2, metadata, events, videoStartTime: startMs };
  writeFileSync(join(library, `${name}.json`), JSON.stringify(sidecar));
}

/** 40 rounds with 300 events that get a mark. */
function busyEvents(durationSeconds: number): MatchEvent[] {
  // One share more than there are rounds, so a round's length stays free at the end. With 1440 s a
  // round takes about 35 s, and the last event comes at 39.9 of 41 shares.
  const roundMs = (durationSeconds * 1000) / 41;
  return Array.from({ length: 40 }, (_, i): MatchEvent[] => {
    // `part` is a fraction of the round: 0.5 in the third round (i = 2) lies 2.5 round lengths
    // after the start.
    const at = (part: number) => ({ timestamp: Math.round(startMs + (i + part) * roundMs), round: i + 1 });
    const player = { playerName: 'Zoë' };
    const kill = { type: 'kill', ...player, weapon: 'ak47', isHeadshot: i % 2 === 0, roundKillCount: 1 } as const;
    // Four kills, a plant, a defuse and a death in each round, and an assist in every second one,
    // are 7.5 on average: 300 in 40 rounds. The starts and ends of rounds come on top of these.
    return [
      { ...at(0.01), type: 'roundStart', playerTeam: i < 20 ? 'CT' : 'T', ctScore: 0, tScore: 0 },
      ...[0.2, 0.35, 0.5, 0.65].map((part) => ({ ...at(part), ...kill })),
      ...(i % 2 ? [{ ...at(0.25), type: 'assist' as const, ...player, isFlashAssist: false }] : []),
      { ...at(0.7), type: 'bombPlant' },
      { ...at(0.8), type: 'bombDefuse' },
      { ...at(0.85), type: 'death', ...player },
      { ...at(0.9), type: 'roundEnd', winTeam: 'CT', ctScore: i, tScore: 0 },
    ];
  }).flat();
}

const durationSeconds = await writeLongVideo();

/** A name of its own for the one file: browsers let one address wait for another of the same. */
const addVideo = (name: string) => linkSync(videoPath, join(library, `${name}.mkv`));

addVideo('busy');
writeSidecar('busy', busyEvents(durationSeconds));
// One pair more than openings: the last index is left for measureSeeks, which so gets files that
// nothing has opened yet. Hard links take no further 2 GB each.
for (let i = 0; i <= openings; i++) {
  addVideo(`bare-${i}`);
  addVideo(`match-${i}`);
  writeSidecar(`match-${i}`, []);
}

const app = new BrowserApp(pc);
await app.open();
const { page } = app;

const sourceOf = (name: string) =>
  `/media/file-stream/${mediaAddressOf(join(library, `${name}.mkv`)).replace('file-stream://file://', 'file//')}`;

/** Until a new element in the page's place, given nothing but the file, shows a picture in place of what played there. */
const openBare = (name: string) =>
  page.evaluate(async (source) => {
    const start = performance.now();
    // There has to be a match on the page already, which is why measureFirstFrames opens `busy`
    // first. Its video is paused so that it doesn't decode alongside the measured one.
    const shown = document.querySelector<HTMLVideoElement>('[data-picture-box] video')!;
    shown.pause();
    const video = document.createElement('video');
    Object.assign(video.style, { position: 'absolute', inset: '0', width: '100%' });
    video.src = source;
    shown.parentElement!.append(video);
    // The measure ends with a presented frame, not with this promise, so its rejection is
    // swallowed.
    video.play().catch(() => {});
    await new Promise((resolve) => video.requestVideoFrameCallback(resolve));
    const tookMs = performance.now() - start;
    video.remove();
    // Taking the element out of the page doesn't make it let go of its file. Without a source,
    // `load()` drops it, so earlier openings don't burden later ones.
    video.removeAttribute('src');
    video.load();
    await shown.play();
    return tookMs;
  }, sourceOf(name));

/** From a press until the page shows a picture of this match, or the one of this moment of it. */
async function pictureAfter(press: () => Promise<void>, name: string, seconds?: number) {
  await page.evaluate(
    ([ending, wanted, limitMs]) => {
      // The promise is parked on `window` and not returned: `evaluate` would wait for a returned
      // one, and the press that settles it comes only afterwards.
      const waiting = window as { shown?: Promise<number> };
      waiting.shown = new Promise((resolve, reject) => {
        const onPress = () => {
          // The clock starts as the button goes down, in the capture phase and so ahead of
          // handlers further down the page. For clickMatch the 80 ms of holding the button
          // therefore count wherever the page answers only to the click.
          const start = performance.now();
          // The timer isn't cleared after a success: rejecting a promise that is already resolved
          // does nothing.
          window.setTimeout(() => reject(new Error(`No picture of ${ending}`)), limitMs);
          const wait = () => {
            const video = document.querySelector<HTMLVideoElement>(`[data-picture-box] [data-video-path$="${ending}"]`);
            // The element of the new match may not exist yet, so each animation frame looks again.
            // The slash in `ending` makes the whole file name count.
            if (!video) return void requestAnimationFrame(wait);
            video.requestVideoFrameCallback((_, { mediaTime }) => {
              // A press is exact to a pixel of the bar, not to a frame.
              if (wanted === undefined || Math.abs(mediaTime - wanted) < 5) resolve(performance.now() - start);
              else wait();
            });
          };
          wait();
        };
        // `once` ties each watch to the next press alone, so the listeners of earlier calls don't
        // pile up.
        window.addEventListener('pointerdown', onPress, { capture: true, once: true });
      });
    },
    [`/${name}.mkv`, seconds, longestMs] as const,
  );
  await press();
  return page.evaluate(() => (window as { shown?: Promise<number> }).shown!);
}

/**
 * The held button makes the click last as long as a person's; pictureAfter counts from its
 * beginning.
 */
const clickMatch = (name: string) => page.locator(`[data-row-id=${name}]`).click({ delay: pressMs });

async function measureFirstFrames() {
  await clickMatch('busy');
  // The list would slide over the match and its bar.
  await page.keyboard.press('Control+b');
  await setTimeout(1500);
  const bare: number[] = [];
  const opened: number[] = [];
  // Bare and whole openings take turns, so a machine that slows down over time hits both medians
  // alike. Each index has files of its own, so nothing is opened a second time.
  for (let i = 0; i < openings; i++) {
    await setTimeout(500);
    bare.push(await openBare(`bare-${i}`));
    await setTimeout(500);
    opened.push(await pictureAfter(() => clickMatch(`match-${i}`), `match-${i}`));
  }
  figure({ name: 'first frame', value: median(opened), unit: 'ms', against: median(bare) });
}

async function measureSeeks() {
  const name = `match-${openings}`;
  await pictureAfter(() => clickMatch(name), name);
  await page.evaluate(
    async (source) => {
      // A playing video would keep presenting frames; while it is paused, a new frame comes from
      // the seek.
      document.querySelector<HTMLVideoElement>('[data-picture-box] video')!.pause();
      const video = document.createElement('video');
      video.id = 'bare';
      Object.assign(video.style, { position: 'fixed', right: '0', top: '0', width: '400px' });
      video.src = source;
      document.body.append(video);
      // The first picture has to be there before the seeks, or the first of them would also
      // measure the loading of the file.
      await new Promise((resolve) => video.requestVideoFrameCallback(resolve));
    },
    sourceOf(`bare-${openings}`),
  );

  const box = (await page.getByRole('slider', { name: 'Place in the video' }).boundingBox())!;
  const bare: number[] = [];
  const pressed: number[] = [];
  for (let i = 0; i < seeks; i++) {
    // Spread over the whole video without any order, the same at each run; not to its very ends.
    const fraction = ((i * 0.618_034) % 1) * 0.96 + 0.02;
    // The bar's scale is taken to begin 12 px inside the box at either end. In a box 1000 px wide,
    // fraction 0.5 gives 12 + 0.5 * 976 = 500.
    const x = box.x + 12 + fraction * (box.width - 24);
    const press = () => page.mouse.click(x, box.y + box.height / 2);
    pressed.push(await pictureAfter(press, name, fraction * durationSeconds));
    bare.push(
      await page.evaluate(async () => {
        // The bare element goes to where the page's video really landed, not to the computed
        // moment, so both decode the same way from the last whole picture.
        const { currentTime } = document.querySelector<HTMLVideoElement>('[data-picture-box] video')!;
        const video = document.querySelector<HTMLVideoElement>('#bare')!;
        const start = performance.now();
        video.currentTime = currentTime;
        await new Promise((resolve) => video.requestVideoFrameCallback(resolve));
        return performance.now() - start;
      }),
    );
  }
  figure({ name: 'seek', value: median(pressed), unit: 'ms', against: median(bare) });
  // Otherwise the extra video would still be on the page while measureBar counts its work.
  await page.evaluate(() => document.querySelector('#bare')!.remove());
}

/** What the page's thread works out for a bar of another width: scripts, styles and layout. Painting is the browser's. */
async function measureBar() {
  await page.evaluate(() => (location.hash = '#/review/busy'));
  await page.locator('[data-marker]').first().waitFor();
  await page.evaluate(() => document.querySelector<HTMLVideoElement>('[data-picture-box] video')!.pause());
  await setTimeout(1500);
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable');
  // The browser reports these durations as running totals in seconds. Only the difference of two
  // readings says anything about the frames between them.
  const busyMs = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    const work = metrics.filter(({ name }) => /^(Script|RecalcStyle|Layout)Duration$/.test(name));
    return work.reduce((sum, { value }) => sum + value * 1000, 0);
  };
  const perFrame = async (stepPx: number) => {
    const before = await busyMs();
    await page.evaluate(
      async ([times, step]) => {
        const section = document.querySelector<HTMLElement>('[aria-label=Timeline]')!;
        for (let i = 0; i < times!; i++) {
          // With a step of 7 the margin runs 0, 7, up to 49 px and back to 0, so the width differs
          // from the one before each time. With a step of 0 the same loop runs without a change.
          section.style.marginRight = `${(i % 8) * step!}px`;
          await new Promise(requestAnimationFrame);
          // An animation callback runs before the styles and layout of its own frame. Only the
          // second one is sure to come after the new width was laid out.
          await new Promise(requestAnimationFrame);
        }
      },
      [redraws, stepPx],
    );
    return ((await busyMs()) - before) / redraws;
  };
  const redrawn: number[] = [];
  const still: number[] = [];
  // Still and redrawn runs alternate. Subtracting the still median takes out what the loop and the
  // readings themselves cost.
  for (let i = 0; i < 5; i++) {
    still.push(await perFrame(0));
    redrawn.push(await perFrame(7));
  }
  figure({ name: 'bar of 40 rounds with 300 events drawn anew', value: median(redrawn) - median(still), unit: 'ms' });
}

// measureFirstFrames has to come first, since it brings the page into the state with a match open.
// The app is closed before the folder it works in is removed, also after a failure.
try {
  await measureFirstFrames();
  await measureSeeks();
  await measureBar();
} finally {
  await app.close();
  await pc.remove();
}

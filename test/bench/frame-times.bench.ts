// Frame times of two hours of 60 fps video with sound, beside FFmpeg walking through the same file.
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createFfmpegPath } from '../../src/node/services/media/ffmpeg-path.ts';
import { readFrameTimes } from '../../src/node/services/media/frame-times/matroska-frame-times.ts';
import { runFfmpeg } from '../../src/node/services/media/run-ffmpeg.ts';
import { figure, median } from './figure.ts';

const ffmpegPath = createFfmpegPath({ env: process.env, packaged: true, workingFolder: '', scriptFolder: '' })();
const folder = await mkdtemp(join(tmpdir(), 'tolvanex-bench-'));

async function secondsFor(job: () => unknown) {
  const start = performance.now();
  await job();
  return (performance.now() - start) / 1000;
}

try {
  const short = join(folder, 'short.mkv');
  const long = join(folder, 'long.mkv');
  const picture = ['-f', 'lavfi', '-i', 'testsrc2=s=640x360:r=60:d=10'];
  const sound = ['-f', 'lavfi', '-i', 'sine=d=10'];
  // Only ten seconds are encoded, which is 600 frames. Encoding two hours would take far longer
  // than the measurement itself.
  await runFfmpeg(ffmpegPath, { args: [...picture, ...sound, '-preset', 'ultrafast', short] });
  // Repeats the short file without end and copies its streams unencoded; the limit of 7200 seconds
  // is what stops it. At 60 fps that makes about 432,000 frames.
  await runFfmpeg(ffmpegPath, { args: ['-stream_loop', '-1', '-i', short, '-c', 'copy', '-t', '7200', long] });

  // Copying the video stream to the null output makes FFmpeg read through the container without
  // decoding a picture or writing a file.
  const walk = { args: ['-i', long, '-map', '0:v', '-c', 'copy', '-f', 'null', '-'] };
  const against = await secondsFor(() => runFfmpeg(ffmpegPath, walk));
  const runs: number[] = [];
  let frames = 0;
  for (let run = 0; run < 5; run++) {
    // The assignment keeps the count of the latest run. No result counts as 0 frames, so a failed
    // reading shows up in the second figure and not just as a very short time.
    runs.push(await secondsFor(() => (frames = readFrameTimes(long)?.length ?? 0)));
  }
  figure({ name: 'frame times of 2 h at 60 fps', value: median(runs), unit: 's', against });
  figure({ name: 'frames found', value: frames, unit: 'frames' });
} finally {
  await rm(folder, { recursive: true });
}

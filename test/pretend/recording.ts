import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { copyFileSync, mkdirSync, readdirSync, rmSync, statSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { setTimeout } from 'node:timers/promises';
import { steamStamp } from './timeline.ts';

export type RecordingOptions = {
  /** Wall clock of the first frame, a whole second. */
  startMs: number;
  /** 730 is the game. */
  appId?: number;
  kind?: 'bg' | 'fg';
  /** Steam has been seen to name its folders in either. */
  localTime?: boolean;
  size?: `${number}x${number}`;
  framesPerSecond?: number;
  chunkSeconds?: number;
  /** Repeats the first so many seconds of picture: for hours of it in little time. */
  loopSeconds?: number;
};

/** Once in so many seconds the picture flashes white and the sound beeps, at the same moment. */
export const flashEverySeconds = 5;
const flash = `lt(mod(t,${flashEverySeconds}),0.1)`;

export const ffmpegProgram = process.env.TOLVANEX_FFMPEG_PATH || 'ffmpeg';

/** For pictures so small that threads would wait for each other most of the time. Stands before an input or output. */
export const oneThread = ['-threads', '1', '-filter_threads', '1'];

export async function runFfmpeg(args: readonly string[], input?: Buffer): Promise<Buffer> {
  const child = spawn(ffmpegProgram, ['-hide_banner', '-loglevel', 'error', ...args], {
    stdio: ['pipe', 'pipe', 'inherit'],
  });
  // It may need no more than the beginning.
  child.stdin.on('error', () => {});
  child.stdin.end(input);
  const output = child.stdout.toArray();
  const [code] = (await once(child, 'close')) as [number | null];
  if (code !== 0) throw new Error(`ffmpeg ended with ${code}: ${args.join(' ')}`);
  return Buffer.concat((await output) as Buffer[]);
}

const clipFolder = (root: string, { startMs, appId = 730, kind = 'bg', localTime }: RecordingOptions) =>
  join(root, 'video', `${kind}_${appId}_${steamStamp(startMs, localTime)}`);

const picture = ({ size = '320x180', framesPerSecond = 30, chunkSeconds = 3 }: RecordingOptions) => ({
  source: `testsrc2=size=${size}:rate=${framesPerSecond},drawbox=color=white:thickness=fill:enable='${flash}',format=yuv420p`,
  encoder: [
    '-c:v',
    'libx264',
    ...oneThread,
    '-preset',
    'ultrafast',
    '-force_key_frames',
    `expr:gte(t,n_forced*${chunkSeconds})`,
  ],
});

const sound = `aevalsrc='0.8*sin(2*PI*1000*t)*${flash}':sample_rate=48000`;
/** The muxer's own names are those of Steam's chunks. */
const chunks = ({ chunkSeconds = 3 }: RecordingOptions) => ['-f', 'dash', '-seg_duration', String(chunkSeconds)];

/** Writes a recording that Steam made earlier, at once. Answers its folder. */
export async function writeRecording(root: string, seconds: number, options: RecordingOptions): Promise<string> {
  const folder = clipFolder(root, options);
  mkdirSync(folder, { recursive: true });
  const { source, encoder } = picture(options);
  const { loopSeconds } = options;
  const loop = join(folder, 'loop.mp4');
  if (loopSeconds) await runFfmpeg(['-f', 'lavfi', '-i', source, '-t', String(loopSeconds), ...encoder, loop]);
  const video = loopSeconds ? ['-stream_loop', '-1', '-i', loop] : ['-f', 'lavfi', '-i', source];
  const to = ['-t', String(seconds), ...(loopSeconds ? ['-c:v', 'copy'] : encoder), '-c:a', 'aac'];
  await runFfmpeg([...video, '-f', 'lavfi', '-i', sound, ...to, ...chunks(options), join(folder, 'session.mpd')]);
  rmSync(loop, { force: true });
  ageChunks(folder, options);
  return folder;
}

/** Gives each chunk the time at which Steam would have finished it, and leaves one unfinished. */
function ageChunks(folder: string, { startMs, chunkSeconds = 3 }: RecordingOptions) {
  let last = 0;
  for (const name of readdirSync(folder)) {
    const chunk = Number(/^chunk-stream\d-(\d+)\.m4s$/.exec(name)?.[1] ?? 0);
    const finished = startMs / 1000 + chunk * chunkSeconds;
    utimesSync(join(folder, name), finished, finished);
    last = Math.max(last, chunk);
  }
  const next = String(last + 1).padStart(5, '0');
  copyFileSync(join(folder, 'init-stream0.m4s'), join(folder, `chunk-stream0-${next}.m4s.tmp`));
}

/** Raw pictures of red, green and blue, with what the video tool makes of them and of the sound. */
export type Film = {
  width: number;
  height: number;
  framesPerSecond: number;
  frames: Iterable<Uint8Array>;
  filters: string;
  sound: string;
};

type LiveOptions = Omit<RecordingOptions, 'startMs'> & {
  /** In place of the test picture. */
  film?: Film;
};

/** Records in real time, as Steam does beside a running game, until it is stopped; for an hour at most. */
export async function startRecording(root: string, { film, ...settings }: LiveOptions = {}) {
  // Steam names the folder after a whole second.
  const startMs = Math.ceil(Date.now() / 1000) * 1000;
  await setTimeout(startMs - Date.now());
  const options = { ...settings, startMs };
  const folder = clipFolder(root, options);
  mkdirSync(folder, { recursive: true });
  const { source, encoder } = picture(options);
  const pictures = film
    ? ['-f', 'rawvideo', '-pix_fmt', 'rgb24', '-s', `${film.width}x${film.height}`, '-r', `${film.framesPerSecond}`]
    : ['-f', 'lavfi'];
  const inputs = ['-re', ...pictures, '-i', film ? 'pipe:0' : source, '-re', '-f', 'lavfi', '-i', film?.sound ?? sound];
  const filters = film ? ['-vf', `${film.filters},format=yuv420p`, '-shortest'] : [];
  const to = ['-t', '3600', ...filters, ...encoder, '-c:a', 'aac', ...chunks(options), join(folder, 'session.mpd')];
  const child = spawn(ffmpegProgram, ['-loglevel', 'error', ...inputs, ...to], {
    stdio: ['pipe', 'ignore', 'inherit'],
  });
  const ended = once(child, 'exit');
  // The video tool takes a frame when its time has come.
  const frames = film && Readable.from(film.frames, { highWaterMark: 1 });
  frames?.pipe(child.stdin);
  return {
    folder,
    startMs,
    /** When its first frame was taken, by the wall clock: a chunk is written when its time is over. */
    async firstFrameMs() {
      const { chunkSeconds = 3 } = options;
      for (;;) {
        const written = statSync(join(folder, 'chunk-stream0-00001.m4s'), { throwIfNoEntry: false });
        if (written) return written.mtimeMs - chunkSeconds * 1000;
        await setTimeout(50);
      }
    },
    /** Finishes the last chunk. */
    async stop() {
      frames?.destroy();
      child.stdin.end(film ? undefined : 'q');
      await ended;
    },
  };
}

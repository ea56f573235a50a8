import { execFile } from 'node:child_process';
import { lowerPriority } from '../../processes/lower-priority.ts';

export type MediaFacts = {
  durationSeconds: number;
  /** Codec name, `unknown` when absent. */
  videoCodec: string;
  /** Width x height, `unknown` when absent. */
  resolution: string;
};

/** What FFmpeg tells about a file. It always fails, since it is given nothing to write. */
function describe(ffmpegPath: string, path: string): Promise<string> {
  const options = { maxBuffer: 16 * 1024 * 1024, windowsHide: true };
  return new Promise((resolve) => {
    const args = ['-hide_banner', '-nostdin', '-i', path];
    lowerPriority(execFile(ffmpegPath, args, options, (_, __, text) => resolve(text)).pid);
  });
}

export async function probeMedia(ffmpegPath: string, path: string): Promise<MediaFacts> {
  const text = await describe(ffmpegPath, path);
  const duration = /Duration: (\d+):(\d+):(\d+\.?\d*)/.exec(text);
  if (!duration) throw new Error(`Could not probe duration of ${path}`);
  const [hours, minutes, seconds] = duration.slice(1).map(Number) as [number, number, number];
  const [, videoCodec, videoLine = ''] = /Video: ([^\s,]+)(.*)/.exec(text) ?? [];
  return {
    durationSeconds: hours * 3600 + minutes * 60 + seconds,
    videoCodec: videoCodec ?? 'unknown',
    resolution: /\b\d{3,5}x\d{3,5}\b/.exec(videoLine)?.[0] ?? 'unknown',
  };
}

/** One entry for each audio stream in order: its title, or null. */
export async function audioStreamTitles(ffmpegPath: string, path: string): Promise<(string | null)[]> {
  const text = await describe(ffmpegPath, path);
  if (!text.includes('Input #')) throw new Error(`Could not probe the sound of ${path}`);
  const titles: (string | null)[] = [];
  let inAudioStream = false;
  for (const line of text.split(/\r?\n/)) {
    const type = /^\s*Stream #\d+:\d+.*?: (\w+):/.exec(line)?.[1];
    if (type) {
      inAudioStream = type === 'Audio';
      if (inAudioStream) titles.push(null);
      continue;
    }
    const title = /^\s*title\s*: (.*)/.exec(line)?.[1]?.trim();
    if (inAudioStream && title) titles[titles.length - 1] = title;
  }
  return titles;
}

import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { runFfmpeg } from './recording.ts';

/** One line for each stream of a video: equal only when every packet is. */
export async function streamHashes(video: string): Promise<string[]> {
  const output = await runFfmpeg(['-i', video, '-c', 'copy', '-f', 'streamhash', '-']);
  return output.toString().trim().split('\n');
}

/** The same of a recording's chunks, joined by nothing but their order. */
export async function chunkHashes(clip: string, first: number, last: number): Promise<string[]> {
  const hashes = [0, 1].map(async (stream) => {
    const numbers = Array.from({ length: last - first + 1 }, (_, i) => String(first + i).padStart(5, '0'));
    const names = [`init-stream${stream}.m4s`, ...numbers.map((number) => `chunk-stream${stream}-${number}.m4s`)];
    const joined = Buffer.concat(names.map((name) => readFileSync(join(clip, name))));
    const output = await runFfmpeg(['-i', '-', '-c', 'copy', '-f', 'streamhash', '-'], joined);
    return output.toString().trim().replace(/^0/, String(stream));
  });
  return Promise.all(hashes);
}

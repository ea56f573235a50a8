import { writeFile } from 'node:fs/promises';
import { type VideoRun, type WriteNeeds, writeVideo } from './write-video.ts';

const quoted = (path: string) => `'${path.replaceAll('\\', '/').replaceAll("'", String.raw`'\''`)}'`;

/** Plays videos of the same kind one after the other, without the time between them. */
export const joinVideos = (needs: WriteNeeds, run: VideoRun, videos: readonly string[], listFile: string) =>
  writeVideo(needs, run, async (temporary) => {
    temporary.push(listFile);
    await writeFile(listFile, videos.map((path) => `file ${quoted(path)}\n`).join(''));
    return [['-f', 'concat', '-safe', '0', '-i', listFile]];
  });

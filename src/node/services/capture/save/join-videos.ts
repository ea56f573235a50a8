import { writeFile } from 'node:fs/promises';
import { probeMedia } from '../../media/probe-media.ts';
import { type VideoRun, type WriteNeeds, writeVideo } from './write-video.ts';

const quoted = (path: string) => `'${path.replaceAll('\\', '/').replaceAll("'", String.raw`'\''`)}'`;

/** Plays videos of the same kind one after the other, without the time between them. */
export async function joinVideos(needs: WriteNeeds, run: VideoRun, videos: readonly string[], listFile: string) {
  const facts = await Promise.all(videos.map((path) => probeMedia(needs.ffmpegPath(), path)));
  // The tool leaves out what it can't open, a file that is being scanned perhaps, and calls that a success.
  const leastSec = facts.reduce((sum, { durationSeconds }) => sum + durationSeconds, 0) - videos.length;
  await writeVideo(needs, { ...run, leastSec }, async (temporary) => {
    temporary.push(listFile);
    await writeFile(listFile, videos.map((path) => `file ${quoted(path)}\n`).join(''));
    return [['-f', 'concat', '-safe', '0', '-i', listFile]];
  });
}

/*
 * Joins two steps of a save: writeVideo runs the write, and the callback given to it prepares the
 * inputs from the snapshot's chunks. Both report to the same progress object, which also decides
 * the copying pace.
 */
import { basename } from 'node:path';
import { pictureStream } from '../recording/clip-name.ts';
import { pacedBytesPerSecond } from '../tuning.ts';
import type { ChunkSnapshot } from './chunk-snapshot.ts';
import { prepareInputs } from './stream-inputs.ts';
import { type VideoRun, type WriteNeeds, writeVideo } from './write-video.ts';

type MatchVideo = VideoRun & {
  snapshot: ChunkSnapshot;
  clipFolder: string;
  audioOnly: boolean;
};

/** Makes one video of the chunks, without encoding anything anew. */
export async function saveMatchVideo(needs: WriteNeeds, video: MatchVideo): Promise<{ laneWaitMs: number }> {
  const { progress, log } = needs;
  const { snapshot, clipFolder, audioOnly } = video;
  if (snapshot.chunks.length === 0) throw new Error('No chunks to process');
  const pace = {
    // A getter, since the byte limiter reads the rate again after each write and at least once a
    // second while waiting. A plain value would keep the pace of the start even after the game
    // closes.
    get bytesPerSecond() {
      return progress.isSparing() ? pacedBytesPerSecond : null;
    },
  };
  return writeVideo(needs, video, (temporary) =>
    prepareInputs(snapshot, clipFolder, audioOnly, {
      log,
      pace,
      temporary,
      onCopied: (stream, percent) => progress.copied(stream, percent),
    }),
  );
}

/** Whether the inputs of a save can show a picture at all. */
export const hasPicture = ({ dir, inits, chunks }: ChunkSnapshot) =>
  (!dir || inits.video !== null) && chunks.some((path) => basename(path).startsWith(`chunk-stream${pictureStream}-`));

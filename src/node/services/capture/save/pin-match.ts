import { basename } from 'node:path';
import type { AppLog } from '../../logging/app-log.ts';
import { parseChunkName } from '../recording/clip-name.ts';
import type { MatchChunks } from '../recording/match-chunks.ts';
import { usualChunkMs } from '../tuning.ts';
import { type ChunkSnapshot, pinRecordingChunks, snapshotFromFolder } from './chunk-snapshot.ts';
import type { ExtractionJob } from './extraction-job.ts';

type Pinned = { snapshot: ChunkSnapshot; videoStartTime: number };

/** Pins the chunks of a save, also of one that was cut off while it did so. */
export async function pinMatch(
  { stagingDir, videoFolder, videoStartTime }: ExtractionJob,
  planned: MatchChunks,
  log: AppLog,
): Promise<Pinned> {
  const paths = planned.chunks.map(({ path }) => path);
  const pinned = paths.length > 0 ? await pinRecordingChunks(videoFolder, paths, stagingDir, log) : undefined;
  // An earlier try may have kept chunks that Steam has deleted since.
  const snapshot = pinned?.dir === null ? pinned : await snapshotFromFolder(stagingDir);
  if (!snapshot) throw new Error('No chunks to process');
  return { snapshot, videoStartTime: correctedStart(planned, snapshot) ?? videoStartTime };
}

/** The first chunks may have been gone already. */
function correctedStart(planned: MatchChunks, { chunks: [first] }: ChunkSnapshot): number | undefined {
  const firstPinned = parseChunkName(basename(first ?? ''))?.number;
  if (!planned.videoStartTime || !planned.firstChunk || !firstPinned) return undefined;
  const chunkMs = planned.clock?.chunkMs ?? usualChunkMs;
  return Math.round(planned.videoStartTime + (firstPinned - planned.firstChunk) * chunkMs);
}

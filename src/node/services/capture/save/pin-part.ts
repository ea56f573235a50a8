import { basename } from 'node:path';
import type { AppLog } from '../../logging/app-log.ts';
import { parseChunkName } from '../recording/clip-name.ts';
import { listMatchChunks } from '../recording/match-chunks.ts';
import { usualChunkMs } from '../tuning.ts';
import { type ChunkSnapshot, pinRecordingChunks, snapshotFromFolder } from './chunk-snapshot.ts';
import type { ExtractionJob, RecordedPart } from './extraction-job.ts';

export type PinnedPart = RecordedPart & { snapshot: ChunkSnapshot };

/** Pins one recording's chunks of a match, also when an earlier try was cut off while it did so. */
export async function pinPart(
  part: RecordedPart,
  session: ExtractionJob['session'],
  log: AppLog,
): Promise<PinnedPart | undefined> {
  const { stagingDir, videoFolder } = part;
  const planned = await listMatchChunks(videoFolder, session, log);
  const paths = planned.chunks.map(({ path }) => path);
  const pinned = paths.length > 0 ? await pinRecordingChunks(videoFolder, paths, stagingDir, log) : undefined;
  // An earlier try may have kept chunks that Steam has deleted since.
  const snapshot = pinned?.dir === null ? pinned : await snapshotFromFolder(stagingDir);
  if (!snapshot) return undefined;
  if (!planned.firstChunk) return { ...part, snapshot };
  const numbers = snapshot.chunks.map((path) => parseChunkName(basename(path))?.number ?? 0);
  const [first = 0] = numbers;
  const chunkMs = planned.clock?.chunkMs ?? usualChunkMs;
  // The first chunks may have been gone already.
  const startMs = Math.round(planned.videoStartTime + (first - planned.firstChunk) * chunkMs);
  const endMs = Math.round(startMs + (Math.max(...numbers) - first + 1) * chunkMs);
  return { ...part, snapshot, startMs, endMs };
}

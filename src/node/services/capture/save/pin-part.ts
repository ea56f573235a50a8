import { stat } from 'node:fs/promises';
import { basename } from 'node:path';
import type { AppLog } from '../../logging/app-log.ts';
import { chunkStartMs } from '../recording/clip-clock.ts';
import { parseChunkName } from '../recording/clip-name.ts';
import { listMatchChunks } from '../recording/match-chunks.ts';
import { readPictureTimes } from '../recording/picture-times.ts';
import { usualChunkMs } from '../tuning.ts';
import { type ChunkSnapshot, leaveOutDamaged, pinRecordingChunks, snapshotFromFolder } from './chunk-snapshot.ts';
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
  const found = pinned?.dir === null ? pinned : await snapshotFromFolder(stagingDir);
  if (!found) return undefined;
  const snapshot = await leaveOutDamaged(found, log);
  const chunkMs = planned.clock?.chunkMs ?? usualChunkMs;
  const times = await readPictureTimes(snapshot.chunks, chunkMs);
  if (times) return { ...part, snapshot, ...times };
  const numbers = snapshot.chunks.map((path) => parseChunkName(basename(path))?.number ?? 0);
  const [first = 0] = numbers;
  const { clock } = planned;
  // Of a recording that Steam has deleted, only the pinned chunks themselves tell their time.
  const startMs = Math.round(clock ? chunkStartMs(clock, first) : (await writtenMs(snapshot)) - chunkMs);
  const endMs = Math.round(startMs + (Math.max(...numbers) - first + 1) * chunkMs);
  return { ...part, snapshot, startMs, endMs };
}

const writtenMs = async ({ chunks: [first = ''] }: ChunkSnapshot) => (await stat(first)).mtimeMs;

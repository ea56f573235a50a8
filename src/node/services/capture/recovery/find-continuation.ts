/*
 * Looks through the saved videos for the match that new footage carries on, so that two parts of
 * one match can be recognised. Each video is judged by its sidecar: first cheaply by file time,
 * then by map and mode, and last by the time gap, the round and the score. Of several that fit,
 * the one with the latest event wins. Unreadable folders and sidecars count as no match instead of
 * failing the search.
 */
import { readdir, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { sidecarPathOf } from '../../../../shared/media-paths.ts';
import type { GameMode } from '../../../../shared/records/basics.ts';
import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import type { AppLog } from '../../logging/app-log.ts';
import { readJson } from '../../storage/files/update-json.ts';
import { continuationGapMs, continuationOverlapMs } from '../tuning.ts';

/** An earlier saved match that new footage goes on with. Times in wall-clock ms. */
export type Continuation = {
  videoPath: string;
  sidecarPath: string;
  data: Sidecar;
  /**
   * Round of the event with the latest timestamp, which need not be the highest round in the list.
   */
  lastRound: number;
  lastEventTimestamp: number;
};

type NewFootage = {
  outputDir: string;
  excludeVideoPath: string;
  mapName: string;
  gameMode: GameMode | undefined;
  newEvents: readonly MatchEvent[];
  newVideoStartTime: number;
  log: AppLog;
};

/** After a crash of the game or a lost connection, one match comes in two parts. */
export async function findContinuation(footage: NewFootage): Promise<Continuation | null> {
  const { outputDir, excludeVideoPath, newEvents, newVideoStartTime, log } = footage;
  // What Steam noted before the next round began has none.
  const firstRound = newEvents.find(({ round }) => round > 0)?.round ?? 0;
  // Footage from round 1, or without a numbered round, gives no sign of an earlier part.
  if (firstRound <= 1) return null;
  let latest: Continuation | null = null;
  for (const name of await readdir(outputDir).catch(() => [])) {
    const videoPath = join(outputDir, name);
    // The new footage may already lie in the same folder and must not be found as its own
    // predecessor.
    if (!name.endsWith('.mkv') || videoPath === excludeVideoPath) continue;
    const earlier = await readEarlier(videoPath, newVideoStartTime);
    if (!earlier || !isSameMatch(earlier.data, footage)) continue;
    const { lastRound, lastEventTimestamp } = earlier;
    // Negative when both parts overlap: an earlier end one minute after the new start gives
    // -60000, which the overlap still allows.
    const gapMs = newVideoStartTime - lastEventTimestamp;
    const isNear = gapMs >= -continuationOverlapMs && gapMs <= continuationGapMs;
    // The same round is allowed on both sides, since a round that was cut off goes on in the new
    // part.
    const isBefore = lastRound >= 1 && lastRound <= firstRound && canFollow(newEvents, earlier.data);
    if (isNear && isBefore && lastEventTimestamp > (latest?.lastEventTimestamp ?? 0)) latest = earlier;
  }
  if (latest) {
    const ended = `${basename(latest.videoPath)} ended at round ${latest.lastRound}`;
    log.info(`Continuation detected: new footage resumes at round ${firstRound}, ${ended}`);
  }
  return latest;
}

/**
 * The map has to be equal, but a mode missing on either side is not held against the match.
 */
const isSameMatch = ({ metadata, videoStartTime }: Sidecar, { mapName, gameMode }: NewFootage) =>
  Boolean(metadata && videoStartTime) &&
  metadata?.mapName === mapName &&
  (!metadata.gameMode || !gameMode || metadata.gameMode === gameMode);

/** Nobody loses points; at half-time they change sides. */
function canFollow(newEvents: readonly MatchEvent[], { metadata }: Sidecar) {
  // The first event that carries a score stands for the new part; without one, the score cannot
  // rule anything out.
  const next = newEvents.find((event) => 'ctScore' in event);
  if (!next || !metadata) return true;
  const { ctScore, tScore } = metadata;
  const reaches = (ct: number, t: number) => next.ctScore >= ct && next.tScore >= t;
  // With a new score of 4:2, an earlier 2:4 passes through the swap. An earlier 5:1 fails, as 4 <
  // 5 one way and 2 < 5 the other.
  return reaches(ctScore, tScore) || reaches(tScore, ctScore);
}

async function readEarlier(videoPath: string, newVideoStartTime: number): Promise<Continuation | undefined> {
  const sidecarPath = sidecarPathOf(videoPath);
  // A video without a sidecar gets time 0 and is dropped by the age test below.
  const writtenMs = await stat(sidecarPath).then(
    ({ mtimeMs }) => mtimeMs,
    () => 0,
  );
  // A library may hold years of matches: those written long before need no reading.
  if (writtenMs < newVideoStartTime - continuationGapMs) return undefined;
  const data = await readJson<Sidecar>(sidecarPath).catch(() => null);
  // Also protects the reduce below, which throws on an empty array without a starting value.
  if (!data?.events?.length) return undefined;
  // Compares timestamps because the events need not be in order; on a tie the earlier entry stays.
  const last = data.events.reduce((latest, event) => (event.timestamp > latest.timestamp ? event : latest));
  return { videoPath, sidecarPath, data, lastRound: last.round, lastEventTimestamp: last.timestamp };
}

/*
 * Builds the record of a demo that is kept with a match: which demo it is, where to get it again,
 * how its ticks lie on the video and what one player did in it. For a recording the clock comes
 * from comparing the live events with the demo's rounds and kills, and for a match without one
 * from a synthetic timeline. The fights carry times of the video, so they are worked out again
 * whenever the clock or the player changes.
 */
import { basename } from 'node:path';
import { tickrateOf } from '../../../../shared/game-constants.ts';
import type { ArtifactSummary } from '../../../../shared/records/artifact.ts';
import type { DemoJob } from '../../../../shared/records/demo-job.ts';
import type { DemoSnapshot } from '../../../../shared/records/demo-snapshot.ts';
import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import type { Sidecar, VideoCut } from '../../../../shared/records/sidecar.ts';
import { artifactVersion } from '../parse/build-artifact.ts';
import { type BuiltSync, buildSync } from '../sync/build-sync.ts';
import { synthesizeTimeline } from '../timeline/synthetic-timeline.ts';
import { povFightsOf } from './pov-fights.ts';

type SeenLive = { sidecarEvents: readonly MatchEvent[]; videoCuts?: readonly VideoCut[]; sidecarPovSteamId?: string };

const syncWith = (summary: ArtifactSummary, { sidecarEvents, videoCuts, sidecarPovSteamId }: SeenLive) =>
  buildSync({
    events: sidecarEvents,
    videoCuts,
    demoRounds: summary.rounds,
    demoKills: summary.kills,
    tickrate: tickrateOf(summary),
    povSteamId: sidecarPovSteamId,
    roster: summary.players,
  });

/** What the demo adds to a match: which one it is, and how it lies on the video. */
export function snapshotOf(
  job: DemoJob,
  summary: ArtifactSummary,
  { sync, povSteamId }: BuiltSync,
  { artifactPath, now }: { artifactPath: string; now: number },
): DemoSnapshot {
  // A manual job whose origin is Valve keeps its demoUrl, one from FACEIT doesn't. The file's path
  // is kept only for a local demo that the app doesn't manage, as a managed file may be removed.
  const { source, sourceMatchId, origin, extractId, demoUrl, demoFilePath, localDemo, managedDemo } = job;
  const { mapName, tickrate, players } = summary;
  return {
    snapshotVersion: 1,
    source,
    sourceMatchId,
    capturedAt: now,
    parserVersion: artifactVersion,
    mapName,
    tickrate,
    players,
    povSteamId,
    sync,
    ...povFightsOf(summary, povSteamId, sync),
    artifactFile: basename(artifactPath),
    ...([source, origin?.source].includes('valve') && { demoUrl }),
    ...(localDemo && !managedDemo && { localDemoPath: demoFilePath }),
    origin,
    extractId,
  };
}

export function buildDemoSnapshot({
  job,
  summary,
  artifactPath,
  now,
  ...seen
}: SeenLive & { job: DemoJob; summary: ArtifactSummary; artifactPath: string; now: number }) {
  // A missing sync doesn't prevent the snapshot: it is made with empty lists of fights, and the
  // reason goes to the caller.
  const built = syncWith(summary, seen);
  return { snapshot: snapshotOf(job, summary, built, { artifactPath, now }), syncFailReason: built.failReason };
}

/** Null when the events tell no better than before. */
export function resyncSnapshot(
  snapshot: DemoSnapshot,
  summary: ArtifactSummary,
  { sidecarPovSteamId = snapshot.povSteamId, ...seen }: SeenLive,
): DemoSnapshot | null {
  // A caller that names no player stays with the one of the snapshot.
  const { sync, povSteamId } = syncWith(summary, { ...seen, sidecarPovSteamId });
  return sync && povSteamId ? { ...snapshot, povSteamId, sync, ...povFightsOf(summary, povSteamId, sync) } : null;
}

/** Shows a match without a recording through another player's eyes. Notes stay at the moment they belong to. */
export function rebuildDemoOnly(sidecar: Sidecar, summary: ArtifactSummary, wantedPlayer: string | undefined): Sidecar {
  // The former matchContext is taken out of the rest, so it can't survive when the new timeline
  // has no player.
  const { metadata, demo, videoStartTime, notes, matchContext: _former, ...rest } = sidecar;
  if (!metadata || !demo?.sync) return sidecar;
  const timeline = synthesizeTimeline(summary, wantedPlayer, metadata.timestamp);
  const { events, sync, povSteamId, povPlayerName, playerTeam } = timeline;
  // Negative when the new video begins earlier. From 2 s earlier comes -2, so a note at 60 s moves
  // to 62; one that would fall before the start is held at 0.
  const shiftSeconds = videoStartTime === undefined ? 0 : (timeline.videoStartTime - videoStartTime) / 1000;
  return {
    ...rest,
    metadata: { ...metadata, playerTeam },
    events,
    notes: notes?.map((note) => ({ ...note, timestamp: Math.max(0, note.timestamp - shiftSeconds) })),
    videoStartTime: timeline.videoStartTime,
    ...(povSteamId && { matchContext: { povPlayerSteamId: povSteamId, povPlayerName } }),
    demo: { ...demo, povSteamId, sync, ...povFightsOf(summary, povSteamId, sync) },
  };
}

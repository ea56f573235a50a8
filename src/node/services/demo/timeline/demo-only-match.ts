/*
 * Builds the sidecar of a match known from its demo alone, taking events, score and start time
 * from the synthetic timeline and the map from the summary. The match context is left out when the
 * timeline has no player.
 */
import { randomUUID } from 'node:crypto';
import type { ArtifactSummary } from '../../../../shared/records/artifact.ts';
import type { DemoSnapshot } from '../../../../shared/records/demo-snapshot.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import { isOnTeam } from '../../../../shared/replay/players.ts';
import type { SyntheticTimeline } from './synthetic-timeline.ts';

const wingmanPlayers = 4;

/** The sidecar of a match that has no recording of its own. */
export function demoOnlySidecar(
  { mapName, players }: ArtifactSummary,
  timeline: SyntheticTimeline,
  demo: DemoSnapshot,
  endMs: number,
): Sidecar {
  const { events, videoStartTime, ctScore, tScore, playerTeam, povSteamId, povPlayerName } = timeline;
  // Wingman is two against two, so up to four players on teams count as wingman. Those on no team
  // don't count.
  const gameMode = players.filter(isOnTeam).length <= wingmanPlayers ? 'wingman' : 'competitive';
  return {
    schemaVersion: 2,
    metadata: { id: randomUUID(), mapName, gameMode, ctScore, tScore, playerTeam, timestamp: Math.round(endMs) },
    events,
    notes: [],
    roundCalibration: {},
    videoStartTime,
    ...(povSteamId && { matchContext: { povPlayerSteamId: povSteamId, povPlayerName } }),
    demoOnly: true,
    demo,
  };
}

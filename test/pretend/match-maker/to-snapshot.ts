/*
 * Builds the demo record of a played match, seen from the player at index `you`. The artifact
 * supplies map, players and kills, and the clock turns their ticks into wall time for the capture,
 * the kills and the round anchors.
 */
import type { DemoSnapshot, PovKill } from '../../../src/shared/records/demo-snapshot.ts';
import { type PlayedMatch, tickrate } from './played-match.ts';
import { artifactOf } from './to-artifact.ts';
import { type MatchClock, wallMsOf } from './to-posts.ts';

/** The sidecar's `demo` block of a match whose demo was found, with a sync that is exact. */
export function snapshotOf(played: PlayedMatch, clock: MatchClock, artifactFile: string, you = 0): DemoSnapshot {
  const { mapName, players, kills } = artifactOf(played, { clouds: false });
  const { steamId } = players[you]!;
  // Everybody's kills are stamped first, because `pairedEvents` counts them all; the filters below
  // then pick those of the chosen player. Killing oneself has the same attacker and victim, so it
  // lands in `povDeaths` and not in `povKills`.
  const povKills = kills!.map((kill): PovKill => ({ ...kill, wallMs: Math.round(wallMsOf(clock, kill.tick)) }));
  return {
    snapshotVersion: 1,
    source: 'manual',
    sourceMatchId: '',
    capturedAt: Math.round(wallMsOf(clock, played.ticks)),
    parserVersion: 1,
    mapName,
    tickrate,
    players,
    povSteamId: steamId,
    artifactFile,
    sync: {
      syncVersion: 3,
      anchorSource: 'roundStart',
      roundOffset: 0,
      gsiLagMs: clock.lagMs ?? 120,
      tickrate,
      anchors: played.rounds.map(({ round, startTick }) => ({
        round,
        tick: startTick,
        wallMs: wallMsOf(clock, startTick),
      })),
      quality: { grade: 'good', pairedEvents: povKills.length, medianAbsMs: 0, p95AbsMs: 0 },
    },
    povKills: povKills.filter(
      ({ attackerSteamId, victimSteamId }) => attackerSteamId === steamId && victimSteamId !== steamId,
    ),
    povDeaths: povKills.filter(({ victimSteamId }) => victimSteamId === steamId),
  };
}

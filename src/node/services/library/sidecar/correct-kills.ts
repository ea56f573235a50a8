/*
 * Compares a player's kills from the live events with those in the demo, pairs them by time, drops
 * live kills without a partner and adds demo kills without one. Rounds that changed are then
 * numbered anew by recount, with their multi-kills rebuilt. When the demo can't be used or nothing
 * differs, the caller gets its own array back with a null correction.
 */
import type { DemoSnapshot, DemoSync, PovKill } from '../../../../shared/records/demo-snapshot.ts';
import type { MatchEvent, MatchEventOf } from '../../../../shared/records/match-event.ts';
import type { MatchContext } from '../../../../shared/records/sidecar.ts';
import { pairByTime } from '../../../../shared/replay/pair-by-time.ts';
import { findMatchStart } from './match-start.ts';
import { nameInDemo, ownNameTest } from './pov-player.ts';

/**
 * Counts single kills; multi-kills that recount drops or adds aren't included.
 */
export type KillCorrection = { removed: number; added: number };

type Kill = MatchEventOf<'kill'>;
type PlayerEvent = MatchEventOf<'kill' | 'multiKill'>;

const toleranceMs = 3000;

/**
 * The live events count kills of whoever the player watches after a death, and miss one when two fall
 * together. The demo knows better, in the rounds that it covers and while its clock fits.
 */
export function correctKills(
  events: readonly MatchEvent[],
  demo: DemoSnapshot | undefined,
  context: MatchContext = {},
): { events: readonly MatchEvent[]; correction: KillCorrection | null } {
  const unchanged = { events, correction: null };
  if (!demo?.sync || !isTrusted(demo.sync) || !demo.povSteamId) return unchanged;
  if (context.povPlayerSteamId && context.povPlayerSteamId !== demo.povSteamId) return unchanged;

  const { anchors, roundOffset } = demo.sync;
  // With roundOffset 1, anchors of rounds 1 and 2 become 0 and 1, and only round 1 is covered.
  const coveredRounds = new Set(anchors.map(({ round }) => round - roundOffset).filter((round) => round >= 1));
  // Without a known start, no event is ruled out by its time.
  const matchStart = findMatchStart(events).matchStart ?? -Infinity;
  const playerName = context.povPlayerName ?? nameInDemo(demo) ?? 'Unknown';
  const isOwnName = ownNameTest(demo, context.povPlayerName);
  const isOwn = (event: PlayerEvent) =>
    isOwnName(event.playerName) && coveredRounds.has(event.round) && event.timestamp >= matchStart;

  const counted = events.filter((event) => event.type === 'kill' && isOwn(event));
  const real = demo.povKills
    .map((kill) => ({ ...kill, round: kill.round - roundOffset }))
    .filter((kill) => coveredRounds.has(kill.round) && isEnemyKill(kill, demo));
  // The keys are indexes into counted and the values indexes into real, so neither list may be
  // reordered before the leftovers of both are picked.
  const pairs = pairByTime(
    counted.map(({ timestamp }) => timestamp),
    real.map(({ wallMs }) => wallMs),
    toleranceMs,
  );
  // Equal numbers still pass the check below: one removal against one pair is corrected, two
  // against one aren't.
  const removed = new Set<MatchEvent>(counted.filter((_, i) => !pairs.has(i)));
  // Then it's the clock that is wrong, not the kills.
  if (removed.size > pairs.size) return unchanged;

  const paired = new Set(pairs.values());
  // A roundKillCount of 1 is provisional: recount sets the number once the kill stands in order.
  const added = real
    .filter((_, i) => !paired.has(i))
    .map(({ wallMs, round, weapon, headshot }): Kill => {
      const timestamp = Math.round(wallMs);
      return {
        type: 'kill',
        timestamp,
        round,
        playerName,
        weapon,
        isHeadshot: headshot,
        roundKillCount: 1,
        derived: true,
      };
    });
  if (removed.size + added.length === 0) return unchanged;

  // recount numbers kills in array order, so the added ones must be sorted in first.
  const corrected = [...events.filter((event) => !removed.has(event)), ...added].toSorted(
    (a, b) => a.timestamp - b.timestamp,
  );
  const changedRounds = new Set([...removed, ...added].map(({ round }) => round));
  return {
    events: recount(corrected, isOwn, changedRounds),
    correction: { removed: removed.size, added: added.length },
  };
}

const isTrusted = ({ synthetic, quality }: DemoSync) => !synthetic && quality.grade === 'good';

/** A team mate's death is no kill to the game. */
function isEnemyKill({ attackerSteamId, victimSteamId }: PovKill, { players }: DemoSnapshot) {
  const teamOf = (id: string | null) => players.find(({ steamId }) => steamId === id)?.teamNum;
  // An attacker missing from the players has no team, and then any victim with another id counts.
  const team = teamOf(attackerSteamId);
  return attackerSteamId !== victimSteamId && (team === undefined || team !== teamOf(victimSteamId));
}

/** Numbers the player's kills of these rounds again, and tells their multi-kills anew. */
function recount(
  events: readonly MatchEvent[],
  isOwn: (event: PlayerEvent) => boolean,
  rounds: ReadonlySet<number>,
): MatchEvent[] {
  // Each kill from the second on brings its own multi-kill, so the old ones are dropped: three
  // kills get the numbers 1, 2 and 3, with multi-kills of 2 and 3.
  const counts = new Map<number, number>();
  return events.flatMap((event): MatchEvent[] => {
    const isCounted = (event.type === 'kill' || event.type === 'multiKill') && rounds.has(event.round) && isOwn(event);
    if (!isCounted) return [event];
    if (event.type === 'multiKill') return [];
    const killCount = (counts.get(event.round) ?? 0) + 1;
    counts.set(event.round, killCount);
    const kill: Kill = { ...event, roundKillCount: killCount };
    if (killCount === 1) return [kill];
    const { timestamp, round, roundTimeSeconds, playerName, weapon } = event;
    return [kill, { type: 'multiKill', timestamp, round, roundTimeSeconds, playerName, killCount, weapon }];
  });
}

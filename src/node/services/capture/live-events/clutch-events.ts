import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import type { RoundSight } from './round-sight.ts';

/** The player is the last of the team, and how it ends. Only posts that show all players can tell. */
export function clutchEvents({ post, atMs, round, timing, own, playerName, playerTeam }: RoundSight): MatchEvent[] {
  const { clutch } = round;
  const at = { ...timing.eventTiming(round.number, atMs), playerName };
  if (clutch) {
    const winTeam = post.round?.win_team;
    if (clutch.isResolved || post.round?.phase !== 'over' || !winTeam) return [];
    clutch.isResolved = true;
    return [{ type: winTeam === playerTeam ? 'clutchWin' : 'clutchLoss', ...at, clutchSize: clutch.size }];
  }
  if (post.round?.phase !== 'live' || !own?.isAlive || !playerTeam) return [];
  const enemiesAlive = round.alive[playerTeam === 'CT' ? 'T' : 'CT'];
  if (round.alive[playerTeam] !== 1 || enemiesAlive === 0) return [];
  round.clutch = { size: enemiesAlive, isResolved: false };
  return [{ type: 'clutchStart', ...at, enemiesAlive, clutchSize: enemiesAlive }];
}

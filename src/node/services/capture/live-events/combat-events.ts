import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import type { KillWeapon } from './kill-weapon.ts';
import type { RoundSight } from './round-sight.ts';

/** Less damage brings no assist. */
const assistDamage = 41;

/**
 * Counters speak only between two posts of one round that both show the player: after a death the posts
 * show a team mate's. What happens meanwhile, Steam's timeline and the demo know.
 */
export function combatEvents(sight: RoundSight, killWeapon: KillWeapon): MatchEvent[] {
  const { post, atMs, round, timing, own, playerName } = sight;
  const before = round.own;
  if (!before) return [];
  const at = { ...timing.eventTiming(round.number, atMs), playerName };
  const events: MatchEvent[] = [];

  const kills = own ? own.kills - before.kills : 0;
  const headshots = own ? own.headshots - before.headshots : 0;
  const weapon = killWeapon.at(atMs);
  for (let i = 0; i < kills; i++) {
    const killCount = before.kills + i + 1;
    events.push({ type: 'kill', ...at, weapon, isHeadshot: i < headshots, roundKillCount: killCount });
    if (killCount > 1) events.push({ type: 'multiKill', ...at, killCount, weapon });
  }

  const assists = own ? own.assists - before.assists : 0;
  for (let i = 0; i < assists; i++) {
    // The game doesn't say what an assist was for: too little damage leaves only a flash.
    const { damage, kills: victims = 0 } = own ?? {};
    const isFlashAssist = damage !== undefined && damage - victims < assistDamage * (round.damageAssists + 1);
    if (!isFlashAssist) round.damageAssists++;
    events.push({ type: 'assist', ...at, isFlashAssist });
  }

  // Only the dead see through a team mate's eyes.
  const [you, sees] = [post.provider?.steamid, post.player?.steamid];
  const watches = post.round?.phase === 'live' && you !== undefined && sees !== undefined && sees !== you;
  const fell = own ? !own.isAlive : watches;
  if (before.isAlive && fell && !round.hasDied) {
    round.hasDied = true;
    events.push({ type: 'death', ...at });
  }
  return events;
}

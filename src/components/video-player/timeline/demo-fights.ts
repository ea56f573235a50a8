import type { DemoSnapshot, PovKill } from '../../../shared/records/demo-snapshot.ts';
import type { RoundMoment } from '../../../shared/replay/match-rounds.ts';
import { pairByTime } from '../../../shared/replay/pair-by-time.ts';

/** Live events and the demo agree to a fraction of a second; two kills of one spray lie closer than this. */
const toleranceMs = 3000;

export type DemoFights = { kills: PovKill[]; deaths: PovKill[] };

const isWhole = ({ victimSteamId, weapon, wallMs }: PovKill) =>
  typeof victimSteamId === 'string' && typeof weapon === 'string' && Number.isFinite(wallMs);

/** The kills and deaths of the player whose view the video shows; null when `steamId` is someone else. */
export function povFights(snapshot: DemoSnapshot | undefined, steamId?: string): DemoFights | null {
  const { sync, povSteamId, povKills = [], povDeaths = [], players = [] } = snapshot ?? {};
  if (!sync || !povSteamId || (steamId && steamId !== povSteamId)) return null;
  const teamOf = (id: string) => players.find((player) => player.steamId === id)?.teamNum;
  const team = teamOf(povSteamId);
  const isEnemy = (id: string) => id !== povSteamId && (team === undefined || teamOf(id) !== team);
  return {
    kills: povKills.filter(
      (kill) => isWhole(kill) && kill.attackerSteamId === povSteamId && isEnemy(kill.victimSteamId),
    ),
    deaths: povDeaths.filter((death) => isWhole(death) && death.victimSteamId === povSteamId),
  };
}

/** What the demo knows about a live event. */
export type MatchedFight = (event: RoundMoment) => PovKill | undefined;

/** Ties live events to the demo's, the closest first: no fight explains two of them. */
export function matchFights(events: readonly RoundMoment[], fights: readonly PovKill[]): MatchedFight {
  const pairs = pairByTime(
    events.map(({ timestamp }) => timestamp),
    fights.map(({ wallMs }) => wallMs),
    toleranceMs,
  );
  const fightOf = new Map(Array.from(pairs, ([event, fight]) => [events[event], fights[fight]]));
  return (event) => fightOf.get(event);
}

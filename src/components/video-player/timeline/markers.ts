/*
 * Turns a video's recorded events into markers with a place on the bar. Events with their own
 * timestamp go through one placing step, which finds the video second and its percentage; opening
 * duels first get a timestamp from the start of their round. Trades and fights of the demo add
 * details to kills and deaths. Each list of markers is cut at the ends of the bar last, so events
 * outside the recording don't show up.
 */
import type { LeetifyOpeningDuel } from '../../../shared/records/leetify.ts';
import type { LibraryVideo } from '../../../shared/records/library.ts';
import type { MatchEventOf } from '../../../shared/records/match-event.ts';
import type { RoundMoment } from '../../../shared/replay/match-rounds.ts';
import type { MatchedFight } from './demo-fights.ts';
import { type EventClock, eventSeconds } from './event-time.ts';
import type { Trades } from './trades.ts';

type Placed = RoundMoment & {
  /** 0 to 100. */
  positionPercentage: number;
  /** Seconds. */
  videoTime: number;
};

export type KillMarker = Placed & {
  /**
   * Follows isHeadshot, so the two agree on markers made here.
   */
  type: 'kill' | 'headshot';
  weapon: string;
  isHeadshot: boolean;
  roundKillCount: number;
  isTradeKill?: true;
  victimName?: string;
};

/**
 * The details besides wasTraded come from the matching fight of the demo and are missing without
 * one. The value traded can be false, while wasTraded is either true or absent.
 */
export type DeathMarker = Placed & {
  type: 'death';
  wasTraded?: true;
  killerName?: string;
  weapon?: string;
  isHeadshot?: boolean;
  traded?: boolean;
};

export type AssistMarker = Placed & { type: 'assist' };

export type BombMarker = Placed & { type: 'bombPlant' | 'bombDefuse' | 'bombExplode'; playerName?: string };

export type ClutchMarker = Placed & {
  type: 'clutchStart' | 'clutchWin' | 'clutchLoss';
  playerName: string;
  clutchSize: number;
};

/**
 * The outcome is told twice, by type and by won. A trade is noted for lost duels only, where it
 * tells of the player's own death.
 */
export type OpeningDuelMarker = Placed & {
  type: 'openingDuelWon' | 'openingDuelLost';
  won: boolean;
  weapon?: string;
  opponentName?: string;
  traded?: boolean;
};

/** Kills that stand too close together to be told apart. */
export type RapidKillMarker = Placed & {
  type: 'rapidKill';
  killCount: number;
  kills: KillMarker[];
  /** Seconds from the first to the last. */
  timespan: number;
  weapons: string[];
};

export type TimelineMarker =
  | KillMarker
  | DeathMarker
  | AssistMarker
  | BombMarker
  | ClutchMarker
  | OpeningDuelMarker
  | RapidKillMarker;

/** The bar: the match's events over the length of its video. */
export type BarClock = EventClock & { durationSeconds: number };

/**
 * Both ends belong to the bar. NaN fails both comparisons, so without a known duration no marker
 * is left.
 */
const isOnBar = ({ positionPercentage }: Placed) => positionPercentage >= 0 && positionPercentage <= 100;

/**
 * Expects the video second ready-made, because duels and live events reach it in different ways.
 * Second 250 of 1000 becomes 25 percent.
 */
const at = ({ timestamp, round }: RoundMoment, videoTime: number, durationSeconds: number): Placed => ({
  timestamp,
  round,
  videoTime,
  positionPercentage: durationSeconds > 0 ? (videoTime / durationSeconds) * 100 : NaN,
});

const place = (event: RoundMoment, clock: BarClock) => at(event, eventSeconds(event, clock), clock.durationSeconds);

export const killMarkers = (
  kills: LibraryVideo['killMarkers'],
  clock: BarClock,
  { tradeKills }: Pick<Trades, 'tradeKills'>,
  fightOf: MatchedFight,
): KillMarker[] =>
  kills
    .map((kill) => ({
      ...place(kill, clock),
      type: kill.isHeadshot ? ('headshot' as const) : ('kill' as const),
      weapon: kill.weapon,
      isHeadshot: kill.isHeadshot,
      roundKillCount: kill.roundKillCount,
      ...(tradeKills.has(kill.timestamp) && { isTradeKill: true as const }),
      victimName: fightOf(kill)?.victimName,
    }))
    .filter(isOnBar);

/** The first of each round: what follows it is an echo of the same death. */
export function firstDeaths(deaths: LibraryVideo['deathMarkers']): LibraryVideo['deathMarkers'] {
  // Sorted by time before the search, so the first hit of a round is its earliest death: of 70 and
  // 50 in one round, 50 stays. Sorting a copy leaves the given list as it was.
  const sorted = deaths.toSorted((a, b) => a.timestamp - b.timestamp);
  return sorted.filter(({ round }, i) => sorted.findIndex((other) => other.round === round) === i);
}

export const deathMarkers = (
  deaths: LibraryVideo['deathMarkers'],
  clock: BarClock,
  { tradedDeaths }: Pick<Trades, 'tradedDeaths'>,
  fightOf: MatchedFight,
): DeathMarker[] =>
  firstDeaths(deaths)
    .map((death) => {
      const fight = fightOf(death);
      // If attacker and victim are the same player, no killer is named, so the card says Death and
      // not that the player was killed by himself.
      const killerName = fight && fight.attackerSteamId !== fight.victimSteamId ? fight.attackerName : undefined;
      return {
        ...place(death, clock),
        type: 'death' as const,
        ...(tradedDeaths.has(death.timestamp) && { wasTraded: true as const }),
        ...(fight && { weapon: fight.weapon, isHeadshot: fight.headshot, traded: fight.traded }),
        ...(killerName && { killerName }),
      };
    })
    .filter(isOnBar);

export const assistMarkers = (assists: LibraryVideo['assistMarkers'], clock: BarClock): AssistMarker[] =>
  assists.map((assist) => ({ ...place(assist, clock), type: 'assist' as const })).filter(isOnBar);

export const bombMarkers = (events: LibraryVideo['bombMarkers'], clock: BarClock): BombMarker[] =>
  events
    .map((event) => ({
      ...place(event, clock),
      type: event.type,
      playerName: 'playerName' in event ? event.playerName : undefined,
    }))
    .filter(isOnBar);

export const clutchMarkers = (events: LibraryVideo['clutchMarkers'], clock: BarClock): ClutchMarker[] =>
  events
    .map((event) => {
      const { type, playerName, clutchSize } = event;
      return { ...place(event, clock), type, playerName, clutchSize };
    })
    .filter(isOnBar);

/** When a duel happened, by the start of its round; nothing for a round whose start isn't known. */
export function openingDuelTime(
  { round, roundTime }: Pick<LeetifyOpeningDuel, 'round' | 'roundTime'>,
  roundStarts: readonly MatchEventOf<'roundStart'>[],
) {
  // The last start wins if a round has several. The duel's time counts in seconds from there, the
  // timestamps in milliseconds: 30 s into a round is 30000 later.
  const start = roundStarts.findLast((event) => event.round === round);
  return start && start.timestamp + roundTime * 1000;
}

/** The player's own opening fights. */
export function openingDuelMarkers(
  duels: readonly LeetifyOpeningDuel[],
  roundStarts: readonly MatchEventOf<'roundStart'>[],
  steamId: string,
  { videoStartTime, durationSeconds }: BarClock,
): OpeningDuelMarker[] {
  return duels
    .flatMap((duel): OpeningDuelMarker[] => {
      const { round, attackerSteam64Id, victimSteam64Id, attackerName, victimName, attackerWeapon, traded } = duel;
      const won = attackerSteam64Id === steamId;
      const timestamp = openingDuelTime(duel, roundStarts);
      // Drops duels that can't be placed and those between other players. With won false, the
      // player has to be the victim to stay in.
      if (timestamp === undefined || (!won && victimSteam64Id !== steamId)) return [];
      return [
        {
          ...at({ timestamp, round }, (timestamp - videoStartTime) / 1000, durationSeconds),
          type: won ? 'openingDuelWon' : 'openingDuelLost',
          won,
          weapon: attackerWeapon?.itemName,
          opponentName: (won ? victimName : attackerName) || undefined,
          ...(!won && { traded }),
        },
      ];
    })
    .filter(isOnBar)
    .toSorted((a, b) => a.timestamp - b.timestamp);
}

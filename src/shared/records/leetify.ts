/**
 * Types for the part of a match's record that comes from Leetify. The names listed here become the
 * optional numeric fields of one player's stats, and the match block holds such stats beside its
 * opening duels and its results and ratings by round. The library list carries the same player
 * stats on their own.
 */
type LeetifyFigure =
  | 'roundsCount'
  | 'roundsWon'
  | 'roundsLost'
  | 'totalKills'
  | 'totalDeaths'
  | 'totalAssists'
  | 'totalDamage'
  | 'totalHsKills'
  | 'leetifyRating'
  | 'ctLeetifyRating'
  | 'tLeetifyRating'
  | 'hltvRating'
  | 'preaim'
  | 'reactionTime'
  | 'accuracyHead'
  | 'sprayAccuracy'
  | 'counterStrafingShotsAll'
  | 'counterStrafingShotsGood'
  | 'counterStrafingShotsBad'
  | 'flashbangThrown'
  | 'flashbangHitFoe'
  | 'flashbangHitFoeAvgDuration'
  | 'flashbangLeadingToKill'
  | 'flashAssist'
  | 'heThrown'
  | 'heFoesDamageAvg'
  | 'molotovThrown'
  | 'smokeThrown'
  | 'utilityOnDeathAvg'
  | 'tradeKillOpportunities'
  | 'tradeKillsSucceed'
  | 'tradedDeathOpportunities'
  | 'tradedDeathsSucceed'
  | 'multi2k'
  | 'multi3k'
  | 'multi4k'
  | 'multi5k';

/**
 * Only the id is certain to be there. A figure may be missing, which is not the same as 0, so
 * readers must check before calculating with it.
 */
export type LeetifyPlayerStats = { steam64Id: string } & Partial<Record<LeetifyFigure, number>>;

export type LeetifyOpeningDuel = {
  round: number;
  /** Seconds after the round's start. */
  roundTime: number;
  attackerSteam64Id: string;
  victimSteam64Id: string;
  attackerName?: string;
  victimName?: string;
  attackerWeapon?: { itemName: string };
  traded?: boolean;
};

export type LeetifyRoundRating = {
  value: number;
  categories: { label: string; value: number }[];
};

/** The sidecar's `leetify` block: what Leetify says about the match. */
export type LeetifyMatch = {
  gameId: string;
  dataSource: string;
  /** ISO time. */
  finishedAt: string;
  /** Wall-clock ms. */
  capturedAt: number;
  /**
   * May be missing or null, like the three blocks below, so test for both.
   */
  povPlayerStats?: LeetifyPlayerStats | null;
  openingDuels?: LeetifyOpeningDuel[] | null;
  /** By round number. */
  roundResults?: Record<string, 'win' | 'loss'> | null;
  rounds?: Record<string, LeetifyRoundRating> | null;
};

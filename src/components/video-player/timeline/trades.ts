import { tradeWindowSeconds } from '../../../shared/game-constants.ts';
import type { RoundMoment } from '../../../shared/replay/match-rounds.ts';

/** Timestamps of kills that avenged a death, and of deaths that were avenged. */
export type Trades = { tradeKills: ReadonlySet<number>; tradedDeaths: ReadonlySet<number> };

/** `enemy` is who was killed, or who killed. Where both are known they have to be the same. */
type Fight = RoundMoment & { enemy?: string | null };

export function findTrades(kills: readonly Fight[], deaths: readonly Fight[]): Trades {
  const tradeKills = new Set<number>();
  const tradedDeaths = new Set<number>();
  for (const kill of kills) {
    for (const death of deaths) {
      const laterMs = kill.timestamp - death.timestamp;
      if (death.round !== kill.round || laterMs <= 0 || laterMs > tradeWindowSeconds * 1000) continue;
      if (kill.enemy && death.enemy && kill.enemy !== death.enemy) continue;
      tradeKills.add(kill.timestamp);
      tradedDeaths.add(death.timestamp);
    }
  }
  return { tradeKills, tradedDeaths };
}

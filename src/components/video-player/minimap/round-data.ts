import type { ArtifactRoundSlice } from '../../../shared/records/artifact.ts';
import { type PlayerSeries, splitPlayerSeries } from '../../../shared/replay/player-series.ts';
import { inferSides, type SideInput } from '../../../shared/replay/sides.ts';
import type { DamageBurst } from './layer-context.ts';

/** One round, ready to be drawn at any of its ticks. */
export type RoundData = {
  data: ArtifactRoundSlice;
  ser: PlayerSeries[];
  sideInput: SideInput;
  bursts: DamageBurst[];
};

export const prepareRound = (data: ArtifactRoundSlice): RoundData => ({
  // A large table that only measures need.
  data: { ...data, fightTicks: undefined },
  ser: splitPlayerSeries(data),
  sideInput: inferSides(data.players),
  bursts: (data.hurts ?? []).map(({ tick, attackerSteamId, victimSteamId, dmgHealth }) => ({
    tick,
    attackerSteamId,
    victimSteamId,
    dmg: dmgHealth,
  })),
});

export type LoadRound = (round: number) => Promise<ArtifactRoundSlice | null | undefined>;

/** Rounds kept beside the one shown: people go back and forth. */
const keptRounds = 12;

/** The rounds of one match, fetched when they are first asked for. */
export class RoundStore {
  private readonly rounds = new Map<number, RoundData | null>();
  private readonly load: LoadRound;
  private readonly onLoaded: () => void;

  constructor(load: LoadRound, onLoaded: () => void) {
    this.load = load;
    this.onLoaded = onLoaded;
  }

  /** Undefined while it is on its way. */
  get(round: number): RoundData | undefined {
    const known = this.rounds.get(round);
    if (known) {
      this.rounds.delete(round);
      this.rounds.set(round, known);
    } else if (known === undefined) {
      this.fetch(round);
    }
    return known ?? undefined;
  }

  /** Fetches rounds that are likely to be shown next. */
  expect(rounds: readonly number[]) {
    for (const round of rounds) if (!this.rounds.has(round)) this.fetch(round);
  }

  private fetch(round: number) {
    this.rounds.set(round, null);
    this.load(round).then(
      (data) => {
        if (!data) return;
        this.rounds.set(round, prepareRound(data));
        for (const oldest of this.rounds.keys()) {
          if (this.rounds.size <= keptRounds) break;
          this.rounds.delete(oldest);
        }
        this.onLoaded();
      },
      // Asked again when the round is shown the next time.
      () => this.rounds.delete(round),
    );
  }
}

import type { ArtifactRoundSlice } from '../../../shared/records/artifact.ts';
import { type PlayerSeries, splitPlayerSeries } from '../../../shared/replay/player-series.ts';
import { inferSides, type SideInput } from '../../../shared/replay/sides.ts';
import { forgetSmokes } from '../../../shared/smoke/smoke-clouds.ts';
import type { DamageBurst } from './layers/layer-context.ts';

/** One round, ready to be drawn at any of its ticks. */
export type RoundData = {
  data: ArtifactRoundSlice;
  ser: PlayerSeries[];
  sideInput: SideInput;
  bursts: DamageBurst[];
};

export const prepareRound = (data: ArtifactRoundSlice): RoundData => ({
  data,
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

/** A match with overtime, at some 1.5 MB a round. */
export const keptRounds = 40;
/** Clouds that have grown take several times as much as the rest of their round. */
const keptClouds = 12;
/** A board asks with every painting: one that fails mustn't be asked for as often. */
const askAgainMs = 2000;

/** The rounds of one match, fetched when they are first asked for. */
export class RoundStore {
  private readonly rounds = new Map<number, RoundData>();
  private readonly fetches = new Map<number, Promise<void>>();
  /** Those whose clouds may have grown, the latest at the end. */
  private shown: RoundData[] = [];
  private readonly load: LoadRound;
  /** Called when asking for a round anew has a point. */
  private readonly wake: () => void;

  constructor(load: LoadRound, wake: () => void) {
    this.load = load;
    this.wake = wake;
  }

  /** The round to draw now; undefined while it is on its way. */
  get(round: number): RoundData | undefined {
    const known = this.rounds.get(round);
    if (!known) void this.fetch(round);
    else if (known !== this.shown.at(-1)) {
      // Back to the end of those kept.
      this.rounds.delete(round);
      this.rounds.set(round, known);
      this.shown = [...this.shown.filter((each) => each !== known), known];
      if (this.shown.length > keptClouds) forgetSmokes(this.shown.shift()!.data.utility ?? []);
    }
    return known;
  }

  /** Ends when the round is there, or can't be had. */
  async fetch(round: number): Promise<void> {
    if (this.rounds.has(round)) return;
    let fetch = this.fetches.get(round);
    if (!fetch) this.fetches.set(round, (fetch = this.take(round)));
    await fetch;
  }

  private async take(round: number) {
    try {
      const data = await this.load(round);
      // What isn't there won't be asked for again.
      if (!data) return;
      this.rounds.set(round, prepareRound(data));
      const [oldest] = this.rounds.keys();
      if (this.rounds.size > keptRounds) this.rounds.delete(oldest!);
    } catch {
      await new Promise((resolve) => setTimeout(resolve, askAgainMs));
    }
    this.fetches.delete(round);
    this.wake();
  }
}

import type { DemoSync } from '../../../../shared/records/demo-snapshot.ts';
import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import { type KnifeFacts, type KnifeRepair, repairKnifeRound } from '../../../../shared/replay/repair-knife-round.ts';
import { correctKills, type KillCorrection } from './correct-kills.ts';
import { renumberKnifeRound } from './match-start.ts';

export type RepairedEvents = {
  events: readonly MatchEvent[];
  /** Null when round 1 was in order. */
  knifeRepair: KnifeRepair | null;
  killCorrection: KillCorrection | null;
};

/** The events as the match really went. Worked out at each load, never written back. */
export function repairEvents({ events, demo, matchContext }: Sidecar): RepairedEvents {
  // Where the demo counts rounds differently, the live events took the knife round for a real one and went on.
  const countsAlike = !demo?.sync?.roundOffset;
  const { events: recovered, repair } = countsAlike
    ? repairKnifeRound(events, demo?.sync && knifeFactsOf(demo.sync))
    : { events, repair: null };
  const { events: corrected, correction } = correctKills(recovered, demo, matchContext);
  return {
    events: renumberKnifeRound(corrected),
    knifeRepair: recovered === events ? null : repair,
    killCorrection: correction,
  };
}

function knifeFactsOf({ anchors }: DemoSync): KnifeFacts | undefined {
  const wallMsOf = (wanted: number) => anchors.find(({ round }) => round === wanted)?.wallMs;
  const knifeLiveMs = wallMsOf(0);
  return knifeLiveMs === undefined ? undefined : { knifeLiveMs, roundOneLiveMs: wallMsOf(1) };
}

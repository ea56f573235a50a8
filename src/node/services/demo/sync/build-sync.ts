/*
 * Works out at which wall-clock time the rounds of a demo were played, from events that were seen
 * live. buildSync first puts the events on a clock without cuts; alignDemo then tries round
 * offsets with each candidate player, keeps the heaviest alignment and rejects it if chance
 * explains it. An alignment is fitted twice: alignRounds uses the round moments alone, and
 * addFights uses that clock to find the player's fights, which then refine it. syncOf turns the
 * winner into anchors and a grade, and the cuts are applied again last.
 */
import type { ArtifactKill, ArtifactPlayer, ArtifactRound } from '../../../../shared/records/artifact.ts';
import type { AnchorSource, DemoSync, SyncQuality } from '../../../../shared/records/demo-snapshot.ts';
import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import type { VideoCut } from '../../../../shared/records/sidecar.ts';
import { pairByTime } from '../../../../shared/replay/pair-by-time.ts';
import { isBot } from '../../../../shared/replay/players.ts';
import { repairKnifeRound } from '../../../../shared/replay/repair-knife-round.ts';
import { renumberKnifeRound } from '../../library/sidecar/match-start.ts';
import { cutSync, onRunningClock } from './cut-clock.ts';
import { type ClockFit, type ClockSample, fitClocks, median, quantile } from './fit-clock.ts';
import { anchorTickOf, coherentStretches, pairRounds, type RoundPair } from './pair-rounds.ts';

export type SyncInput = {
  /** The sidecar's, as they were stored. */
  events: readonly MatchEvent[];
  videoCuts?: readonly VideoCut[];
  demoRounds: readonly ArtifactRound[];
  demoKills: readonly ArtifactKill[];
  tickrate: number;
  /** Who is believed to have recorded. */
  povSteamId?: string;
  roster: readonly ArtifactPlayer[];
};

export type BuiltSync = { sync?: DemoSync; povSteamId?: string; failReason?: string };

export const syncVersion = 3;

/** A fight was seen live this close to its tick, or it was another one. */
const sameFightMs = 1500;
/** Fewer fights of a player are no proof that it was them. */
const leastProof = 3;

type Fight = { isKill: boolean; tick: number };

/** One way to lay the live events over the demo. */
type Alignment = {
  /**
   * Demo round minus live round.
   */
  roundOffset: number;
  povSteamId?: string;
  stretches: { pairs: RoundPair[]; fit: ClockFit }[];
  confirmedRounds: number;
  pairedFights: number;
  errorsMs: number[];
};

/**
 * Ties a demo to the clock of the live events. Rounds are paired by number, under the offset at which they agree
 * best; their beginnings and the player's own kills and deaths then tell the time.
 */
export function buildSync({ videoCuts = [], ...input }: SyncInput): BuiltSync {
  // Known cuts would shift the times after them; with the lost time added back, the rounds on both
  // sides can share one line.
  const built = alignDemo({ ...input, events: onRunningClock(input.events, videoCuts) });
  return built.sync && videoCuts.length > 0 ? { ...built, sync: cutSync(built.sync, videoCuts) } : built;
}

function alignDemo(input: SyncInput): BuiltSync {
  const { demoRounds, tickrate, roster } = input;
  // A believed player who isn't on the roster counts as unknown, and the search below takes over.
  const believed = roster.find(({ steamId }) => steamId === input.povSteamId)?.steamId;
  const fail = (failReason: string): BuiltSync => ({ povSteamId: believed, failReason });
  if (demoRounds.length === 0) return fail('the demo has no rounds');
  const events = renumberKnifeRound(repairKnifeRound(input.events).events).filter(({ derived }) => !derived);
  const liveRounds = new Set(events.filter(({ type }) => isRoundMoment(type)).map(({ round }) => round));
  if (liveRounds.size === 0) return fail('no round was seen live');

  // Every offset that lets some live round meet a demo round: demo rounds 1 to 3 and live rounds 2
  // and 3 give -2, -1, 0 and 1.
  const offsets = new Set(demoRounds.flatMap(({ round }) => Array.from(liveRounds, (live) => round - live)));
  // With nobody to try, a single undefined player is used below, so that the rounds alone can
  // still give a sync.
  const players = believed ? [believed] : roster.filter((player) => !isBot(player)).map(({ steamId }) => steamId);
  // Heaviest first; at equal weight the offset nearest 0 wins.
  const alignments = Array.from(offsets, (offset) => alignRounds(input, events, offset))
    .filter(({ stretches }) => stretches.length > 0)
    .flatMap((rounds) =>
      (players.length ? players : [undefined]).map((player) => addFights(input, events, rounds, player)),
    )
    .toSorted((a, b) => weightOf(b) - weightOf(a) || Math.abs(a.roundOffset) - Math.abs(b.roundOffset));
  const [best] = alignments;
  if (!best) return fail("the rounds don't line up");
  if (isChance(best, input, events)) return fail('the demo shows another match');

  // The list is sorted, so this is the heaviest alignment with another player, if there is one.
  // With 9 fights paired for both, nobody is proven: the sync is still given, but without a
  // player.
  const rival = alignments.find((other) => other.povSteamId !== best.povSteamId);
  const isProven = best.pairedFights >= leastProof && best.pairedFights > (rival?.pairedFights ?? 0);
  const povSteamId = believed ?? (isProven ? best.povSteamId : undefined);
  return { povSteamId, sync: syncOf(best, events, demoRounds, tickrate) };
}

/** Of any two matches a few rounds begin equally far apart. Then nearly nothing that the player did is in the other. */
function isChance(
  { stretches, pairedFights }: Alignment,
  { demoRounds, tickrate }: SyncInput,
  events: readonly MatchEvent[],
): boolean {
  // Three rounds that agree on one clock are taken as enough, whatever the fights say.
  if (stretches.some(({ pairs }) => pairs.length >= leastProof)) return false;
  const seen = countFightsWithin(events, demoRounds, clockOf(stretches, tickrate));
  // Of 9 fights seen, 3 paired count as chance and 4 don't. With fewer than 3 seen there is too
  // little to judge by.
  return seen >= leastProof && pairedFights <= seen / 3;
}

/** How many kills and deaths were seen live while the demo ran: it may begin late, or break off. */
export function countFightsWithin(
  events: readonly MatchEvent[],
  demoRounds: readonly ArtifactRound[],
  wallMsOf: (tick: number) => number,
): number {
  const fromMs = Math.min(...demoRounds.map(({ startTick }) => wallMsOf(startTick)));
  const toMs = Math.max(...demoRounds.map(({ endTick }) => wallMsOf(endTick)));
  const isWithin = ({ timestamp }: MatchEvent) => timestamp >= fromMs && timestamp <= toMs;
  return events.filter((event) => (event.type === 'kill' || event.type === 'death') && isWithin(event)).length;
}

const isRoundMoment = (type: string) => type === 'roundStart' || type === 'freezetimeEnd';
const weightOf = ({ confirmedRounds, pairedFights }: Alignment) => confirmedRounds + pairedFights;

function alignRounds({ demoRounds, tickrate }: SyncInput, events: readonly MatchEvent[], roundOffset: number) {
  const groups = coherentStretches(pairRounds(events, demoRounds, roundOffset, tickrate));
  // All stretches are fitted in one call because they share one drift. An offset may leave no
  // stretches; alignDemo then drops it.
  const fits = fitClocks(groups.map((pairs) => pairs.flatMap(({ samples }) => samples)));
  const stretches = groups.map((pairs, i) => ({ pairs, fit: fits[i]! }));
  const confirmedRounds = stretches.reduce((sum, { pairs }) => sum + pairs.length, 0);
  return { roundOffset, stretches, confirmedRounds };
}

/** Adds what one player did: it proves who recorded, and makes the clock more exact. */
function addFights(
  { demoKills, tickrate }: SyncInput,
  events: readonly MatchEvent[],
  rounds: ReturnType<typeof alignRounds>,
  povSteamId: string | undefined,
): Alignment {
  const fights = fightsOf(demoKills, povSteamId);
  // flatMap makes new arrays, so the fights pushed below don't leak into the next player's try,
  // which reads the same pairs.
  const samples = rounds.stretches.map(({ pairs }): ClockSample[] => pairs.flatMap((pair) => pair.samples));
  let pairedFights = 0;
  // Paired apart, lest a death be taken for a kill at nearly the same moment.
  for (const isKill of [true, false]) {
    const seen = events.filter(({ type }) => type === (isKill ? 'kill' : 'death')).map(({ timestamp }) => timestamp);
    const ticks = fights.filter((fight) => fight.isKill === isKill).map(({ tick }) => tick);
    // Where the event should turn up, its usual lag included: tick 6400 at 64 ticks a second is
    // 100,000 ms, and with a lead of 5000 and a lag of 25 that makes 105,025.
    const expected = ticks.map((tick) => {
      const { fit } = rounds.stretches[stretchAt(rounds.stretches, tick)]!;
      return (tick * 1000) / tickrate + fit.aheadMsAt(tick) + fit.lagMs;
    });
    for (const [event, fight] of pairByTime(seen, expected, sameFightMs)) {
      const tick = ticks[fight]!;
      // The first clock only served to find the pair. The sample keeps the raw lead, delay
      // included: seen at 105,040, the tick above gives 5040.
      samples[stretchAt(rounds.stretches, tick)]!.push({ tick, aheadMs: seen[event]! - (tick * 1000) / tickrate });
      pairedFights++;
    }
  }
  const fits = fitClocks(samples);
  const stretches = rounds.stretches.map(({ pairs }, i) => ({ pairs, fit: fits[i]! }));
  const errorsMs = stretches.flatMap(({ fit }, i) =>
    samples[i]!.map(({ tick, aheadMs }) => Math.abs(aheadMs - fit.aheadMsAt(tick) - fit.lagMs)),
  );
  return { ...rounds, povSteamId, stretches, pairedFights, errorsMs };
}

/**
 * Whoever is their own victim has a death, not a kill. Without a player there are no fights, even
 * where a kill has no attacker.
 */
const fightsOf = (kills: readonly ArtifactKill[], steamId: string | undefined): Fight[] =>
  kills
    .filter(({ attackerSteamId, victimSteamId }) => steamId && [attackerSteamId, victimSteamId].includes(steamId))
    .map(({ tick, victimSteamId }) => ({ tick, isKill: victimSteamId !== steamId }));

/**
 * The last stretch that began by this tick. Before the first one findLastIndex gives -1, and the
 * first stretch's clock is carried back. Needs the stretches in order of ticks, each with at least
 * one pair.
 */
const stretchAt = (stretches: readonly { pairs: readonly RoundPair[] }[], tick: number) =>
  Math.max(
    0,
    stretches.findLastIndex(({ pairs }) => pairs[0]!.fromTick <= tick),
  );

/**
 * Leaves the lag out, as this is when things happened, not when they were reported.
 */
const clockOf = (stretches: Alignment['stretches'], tickrate: number) => (tick: number) =>
  (tick * 1000) / tickrate + stretches[stretchAt(stretches, tick)]!.fit.aheadMsAt(tick);

function syncOf(
  alignment: Alignment,
  events: readonly MatchEvent[],
  demoRounds: readonly ArtifactRound[],
  tickrate: number,
): DemoSync {
  const { stretches, roundOffset, pairedFights, errorsMs } = alignment;
  const anchorSource = sourceOf(stretches);
  const wallMsOf = clockOf(stretches, tickrate);
  const paired = new Set(stretches.flatMap(({ pairs }) => pairs.map(({ round }) => round)));
  // The app may have come late, or left early: what it never saw isn't on its clock.
  const wasSeen = (round: ArtifactRound) =>
    paired.has(round) ||
    events.some(({ timestamp }) => timestamp > wallMsOf(round.startTick) && timestamp < wallMsOf(round.endTick));
  const anchors = demoRounds
    .filter((round) => round.knife || wasSeen(round))
    .map((round) => {
      const tick = anchorTickOf(round, anchorSource);
      return { round: round.round, tick, wallMs: wallMsOf(tick) };
    })
    .toSorted((a, b) => a.tick - b.tick);
  const quality = { pairedEvents: pairedFights, medianAbsMs: median(errorsMs), p95AbsMs: quantile(errorsMs, 0.95) };
  return {
    syncVersion,
    anchorSource,
    roundOffset,
    gsiLagMs: median(stretches.map(({ fit }) => fit.lagMs)),
    tickrate,
    anchors,
    quality: { grade: gradeOf(alignment, countFightsWithin(events, demoRounds, wallMsOf), quality), ...quality },
  };
}

/** Rounds are counted from whichever of their two beginnings was seen more often. */
function sourceOf(stretches: Alignment['stretches']): AnchorSource {
  // What happens in a round matters more than its freeze time.
  if (stretches.some(({ pairs: [first] }) => first!.fromTick > first!.round.startTick)) return 'freezetimeEnd';
  const samples = stretches.flatMap(({ pairs }) => pairs.flatMap((pair) => pair.samples));
  // Three samples of each kind give roundStart; it takes more ends than starts to switch.
  const starts = samples.filter(({ source }) => source === 'roundStart').length;
  return samples.length - starts > starts ? 'freezetimeEnd' : 'roundStart';
}

function gradeOf(
  { confirmedRounds, pairedFights }: Alignment,
  seenFights: number,
  { medianAbsMs, p95AbsMs }: Omit<SyncQuality, 'grade'>,
): SyncQuality['grade'] {
  // Of 10 fights seen, 5 paired are enough. Fewer than 3 seen can't speak against the player.
  const isSamePlayer = seenFights < leastProof || pairedFights >= seenFights / 2;
  if (confirmedRounds >= 3 && isSamePlayer && medianAbsMs <= 150 && p95AbsMs <= 750) return 'good';
  // One round with 3 paired fights can still be fair; a median above 400 ms is poor whatever else
  // was paired.
  return (confirmedRounds >= 2 || pairedFights >= leastProof) && medianAbsMs <= 400 ? 'fair' : 'poor';
}

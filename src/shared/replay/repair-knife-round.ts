import type { MatchEvent, MatchEventOf, MatchEventType } from '../records/match-event.ts';
import { roundEventOf } from './match-rounds.ts';

/** When the demo's knife round and its first real round went live, in wall-clock ms. */
export type KnifeFacts = { knifeLiveMs: number; roundOneLiveMs?: number };

export type KnifeRepair = {
  detectedBy: 'demoKnifeRound' | 'knifeEquipment' | 'lateRoundEvents' | 'roundGap';
  placedBy: 'existingMarker' | 'demoAnchor' | 'afterKnifeEnd' | 'eventGap';
  /** Where round 1 begins, in wall-clock ms. */
  roundStart: number;
  synthesizedEnd: boolean;
  synthesizedKnifeStart: boolean;
};

/** A finished round still gives events for 7 s; the next one gives none before its freeze time is over. */
const lateEventGapMs = 15_000;
/** No pause between two rounds is that long; a whole round and its freeze time are. */
const roundGapMs = 45_000;
/** The earliest restart after a knife round. */
const startOffsetMs = 10_000;
/** From the end of a round to the start of the next. */
const endOffsetMs = 7_000;

const pistolValue = 200;
/** A knife round may hand out a vest, or a vest and a helmet. */
const armourValues = [650, 1000];

/**
 * Live events file a knife round as round 1, and then may lack the start of the real one. This finds
 * it and adds what is missing, marked as `derived`.
 */
export function repairKnifeRound(
  events: readonly MatchEvent[],
  demo?: KnifeFacts,
): { events: readonly MatchEvent[]; repair: KnifeRepair | null } {
  const unchanged = { events, repair: null };
  if (events.some(({ derived }) => derived)) return unchanged;

  const sorted = events.toSorted((a, b) => a.timestamp - b.timestamp);
  const secondStart = roundEventOf(ofType(sorted, 'roundStart'), 2);
  const secondStartMs = secondStart?.timestamp ?? Infinity;
  // The next match may begin before the recording ends.
  const firstRound = sorted.filter(({ round, timestamp }) => round === 1 && timestamp < secondStartMs);
  const firstStarts = ofType(firstRound, 'roundStart');
  const firstEnds = ofType(firstRound, 'roundEnd');
  const knifeEndMs = firstEnds.find(({ timestamp }) => timestamp < (demo?.roundOneLiveMs ?? Infinity))?.timestamp;

  const detectedBy = demo ? 'demoKnifeRound' : detect(firstRound, sorted, knifeEndMs, secondStart?.timestamp);
  if (!detectedBy) return unchanged;

  const gap = largestGap(firstRound);
  let cutMs = knifeEndMs;
  if (cutMs === undefined && demo?.roundOneLiveMs !== undefined) {
    cutMs = Math.round((demo.knifeLiveMs + demo.roundOneLiveMs) / 2);
  }
  if (cutMs === undefined) {
    if (!gap || gap.lengthMs < lateEventGapMs) return unchanged;
    cutMs = gap.startMs;
  }

  const quietUntilMs = knifeEndMs === undefined ? cutMs : knifeEndMs + lateEventGapMs;
  const nextEventMs = firstRound.find(({ timestamp }) => timestamp > quietUntilMs)?.timestamp ?? Infinity;
  const latestStartMs = Math.min(nextEventMs, secondStartMs) - 1;
  const marker = firstStarts.find(({ timestamp }) => timestamp > cutMs);
  const roundOneLiveMs = demo?.roundOneLiveMs ?? -Infinity;
  let placedBy: KnifeRepair['placedBy'];
  let roundStart: number;
  if (marker) {
    placedBy = 'existingMarker';
    roundStart = marker.timestamp;
  } else if (roundOneLiveMs > cutMs) {
    placedBy = 'demoAnchor';
    roundStart = Math.min(roundOneLiveMs, latestStartMs);
  } else if (knifeEndMs !== undefined) {
    placedBy = 'afterKnifeEnd';
    roundStart = Math.min(knifeEndMs + startOffsetMs, latestStartMs);
  } else {
    placedBy = 'eventGap';
    roundStart = Math.round(cutMs + (gap?.lengthMs ?? 0) / 2);
  }

  const added: MatchEvent[] = [];
  const playerTeam = secondStart?.playerTeam ?? firstStarts[0]?.playerTeam ?? 'CT';
  const addStart = (timestamp: number) => {
    const at = { timestamp, round: 1, roundTimeSeconds: 0, derived: true } as const;
    added.push({ type: 'roundStart', ...at, ctScore: 0, tScore: 0, playerTeam }, { type: 'freezetimeEnd', ...at });
  };
  if (!marker) addStart(roundStart);

  const synthesizedKnifeStart =
    demo !== undefined &&
    knifeEndMs !== undefined &&
    demo.knifeLiveMs < knifeEndMs &&
    !firstStarts.some(({ timestamp }) => timestamp <= cutMs);
  if (synthesizedKnifeStart) addStart(demo.knifeLiveMs);

  let synthesizedEnd = false;
  if (secondStart && !firstEnds.some(({ timestamp }) => timestamp > roundStart)) {
    const lastEventMs = firstRound.findLast(({ timestamp }) => timestamp > roundStart)?.timestamp;
    const timestamp = Math.min(lastEventMs ?? secondStartMs - endOffsetMs, secondStartMs - 1);
    const { ctScore, tScore } = secondStart;
    synthesizedEnd = timestamp > roundStart;
    if (synthesizedEnd) {
      const winTeam = ctScore > tScore ? 'CT' : 'T';
      added.push({ type: 'roundEnd', timestamp, round: 1, winTeam, ctScore, tScore, derived: true });
    }
  }

  return {
    events: added.length ? [...sorted, ...added].toSorted((a, b) => a.timestamp - b.timestamp) : events,
    repair: { detectedBy, placedBy, roundStart, synthesizedEnd, synthesizedKnifeStart },
  };
}

/** Tells a knife round by the live events alone. */
function detect(
  firstRound: readonly MatchEvent[],
  all: readonly MatchEvent[],
  knifeEndMs: number | undefined,
  secondStartMs: number | undefined,
): KnifeRepair['detectedBy'] | null {
  const equipment = ofType(firstRound, 'freezetimeEnd').map(({ playerEquipValue }) => playerEquipValue ?? Number.NaN);
  // Without room for another round before the second, it was the real one.
  const hasRoom = knifeEndMs === undefined || (secondStartMs ?? Infinity) - knifeEndMs > roundGapMs;
  if (hasRoom && equipment.some((value) => value < pistolValue)) return 'knifeEquipment';
  if (knifeEndMs === undefined) return null;

  const isLate = ({ type, timestamp }: MatchEvent) => type !== 'roundEnd' && timestamp > knifeEndMs + lateEventGapMs;
  if (firstRound.some(isLate)) return 'lateRoundEvents';

  const hadGuns = equipment.some((value) => value >= pistolValue && !armourValues.includes(value));
  const hadBomb = firstRound.some(({ type }) => type.startsWith('bomb'));
  const isTimeout = ({ type, timestamp }: MatchEvent) =>
    type === 'timeout' && timestamp > knifeEndMs && timestamp < (secondStartMs ?? Infinity);
  const isExplained = hadGuns || hadBomb || all.some(isTimeout);
  return secondStartMs !== undefined && hasRoom && !isExplained ? 'roundGap' : null;
}

function largestGap(events: readonly MatchEvent[]) {
  let largest: { startMs: number; lengthMs: number } | undefined;
  events.forEach(({ timestamp }, i) => {
    const startMs = events[i - 1]?.timestamp ?? timestamp;
    if (timestamp - startMs > (largest?.lengthMs ?? 0)) largest = { startMs, lengthMs: timestamp - startMs };
  });
  return largest;
}

const ofType = <Type extends MatchEventType>(events: readonly MatchEvent[], type: Type) =>
  events.filter((event): event is MatchEventOf<Type> => event.type === type);

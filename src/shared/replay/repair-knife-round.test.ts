/*
 * Feeds short made-up recordings to repairKnifeRound and checks by which sign the knife round was
 * found, how the start of round 1 was placed and which events were added. Times are written in
 * seconds and turned into ms by the builders. Every case with a repair is repaired a second time
 * to show that the result is stable.
 */
import { expect, test } from 'vitest';
import type { MatchEvent } from '../records/match-event.ts';
import { type KnifeFacts, repairKnifeRound } from './repair-knife-round.ts';

/**
 * Round 1 is the default because the knife round and the real first round are both filed under it.
 */
const at = (second: number, round = 1) => ({ timestamp: second * 1000, round });
const start = (second: number, round = 1, ctScore = 0, tScore = 0): MatchEvent => {
  return { type: 'roundStart', ...at(second, round), playerTeam: 'T', ctScore, tScore };
};
const end = (second: number, round = 1): MatchEvent => {
  return { type: 'roundEnd', ...at(second, round), winTeam: 'CT', ctScore: 1, tScore: 0 };
};
const freezetimeEnd = (second: number, playerEquipValue: number): MatchEvent => {
  return { type: 'freezetimeEnd', ...at(second), playerEquipValue };
};
const death = (second: number, round = 1): MatchEvent => ({ type: 'death', ...at(second, round), playerName: 'Anna' });
const plant = (second: number): MatchEvent => ({ type: 'bombPlant', ...at(second) });
/**
 * Filed under round 2, so the repair can find it only by looking through all the events, not just
 * those of round 1.
 */
const timeout = (second: number): MatchEvent => ({ type: 'timeout', ...at(second, 2), team: 'CT' });

/**
 * Gives lines such as 'roundStart 1 at 50', in the order of the repaired events.
 */
const added = (events: readonly MatchEvent[]) =>
  events
    .filter(({ derived }) => derived)
    .map(({ type, timestamp, round }) => `${type} ${round} at ${timestamp / 1000}`);

type Case = {
  name: string;
  events: MatchEvent[];
  demo?: KnifeFacts;
  /**
   * When left out, the events must come back as they were.
   */
  detectedBy?: string;
  placedBy?: string;
  added?: string[];
};

// After an end at 40 s the start is put 10 s later, at 50, and a missing end 7 s before round 2,
// at 140. Without an end, the longest silence counts: from 30 to 90 its middle is 60, and the last
// event at 90 becomes the end. With the demo, the late recording is cut halfway between 2 and 71
// s, at 36.5, so the start at 60 is taken as the real one.
test.each<Case>([
  { name: 'a match without a knife round', events: [start(0), death(50), end(90), start(97, 2), death(150, 2)] },
  {
    name: 'a knife round whose restart was seen',
    events: [start(0), end(40), start(60), death(100), end(140), start(147, 2)],
    detectedBy: 'lateRoundEvents',
    placedBy: 'existingMarker',
    added: [],
  },
  {
    name: 'round 1 went on after its end',
    events: [start(0), end(40), death(100), end(140), start(147, 2)],
    detectedBy: 'lateRoundEvents',
    placedBy: 'afterKnifeEnd',
    added: ['roundStart 1 at 50', 'freezetimeEnd 1 at 50'],
  },
  {
    name: 'a quiet round 1 leaves only a gap',
    events: [start(0), death(30), end(40), start(147, 2, 0, 1)],
    detectedBy: 'roundGap',
    placedBy: 'afterKnifeEnd',
    added: ['roundStart 1 at 50', 'freezetimeEnd 1 at 50', 'roundEnd 1 at 140'],
  },
  { name: 'a timeout explains the gap', events: [start(0), end(40), timeout(50), start(147, 2)] },
  { name: 'there is no bomb in a knife round', events: [start(0), plant(30), end(40), start(147, 2)] },
  { name: 'nor a gun', events: [start(0), freezetimeEnd(15, 850), end(40), start(147, 2)] },
  {
    name: 'a player without a pistol',
    events: [start(0), freezetimeEnd(15, 0), end(40), timeout(50), start(147, 2)],
    detectedBy: 'knifeEquipment',
    placedBy: 'afterKnifeEnd',
    added: ['roundStart 1 at 50', 'freezetimeEnd 1 at 50', 'roundEnd 1 at 140'],
  },
  {
    name: 'a player who had dropped the pistol for a moment',
    events: [start(0), freezetimeEnd(15, 0), death(60), end(90), start(97, 2)],
  },
  {
    name: 'no end of the knife round',
    events: [start(0), freezetimeEnd(15, 0), death(30), death(90), start(147, 2, 1, 0)],
    detectedBy: 'knifeEquipment',
    placedBy: 'eventGap',
    added: ['roundStart 1 at 60', 'freezetimeEnd 1 at 60', 'roundEnd 1 at 90'],
  },
  {
    name: 'the demo knows both starts',
    events: [end(40), death(100), end(140), start(147, 2)],
    demo: { knifeLiveMs: 2000, roundOneLiveMs: 71_000 },
    detectedBy: 'demoKnifeRound',
    placedBy: 'demoAnchor',
    added: ['roundStart 1 at 2', 'freezetimeEnd 1 at 2', 'roundStart 1 at 71', 'freezetimeEnd 1 at 71'],
  },
  {
    name: 'the recording began after the knife round',
    events: [start(60), death(100), end(140), start(147, 2)],
    demo: { knifeLiveMs: 2000, roundOneLiveMs: 71_000 },
    detectedBy: 'demoKnifeRound',
    placedBy: 'existingMarker',
    added: [],
  },
  {
    name: 'another match began before the recording ended',
    events: [start(0), end(90), start(97, 2), end(200, 2), death(900)],
  },
])('$name', ({ events, demo, detectedBy, placedBy, added: expected }) => {
  const repaired = repairKnifeRound(events, demo);
  if (!detectedBy) {
    expect(repaired).toEqual({ events, repair: null });
    return;
  }
  expect(repaired.repair).toMatchObject({ detectedBy, placedBy });
  expect(added(repaired.events)).toEqual(expected);
  // Added events must be merged in by time, not left at the end.
  expect(repaired.events).toEqual(repaired.events.toSorted((a, b) => a.timestamp - b.timestamp));
  // A second repair finds nothing more to do.
  const again = repairKnifeRound(repaired.events, demo);
  // The same array comes back, either because it holds derived events or because there was nothing
  // to add.
  expect(again.events).toBe(repaired.events);
});

test('an added end goes to the side that leads at the start of round 2', () => {
  const { events } = repairKnifeRound([start(0), end(40), start(147, 2, 0, 1)]);
  // The start of round 2 is the last event, so the added end is the one before it, with the score
  // taken from that start.
  expect(events.at(-2)).toMatchObject({ type: 'roundEnd', winTeam: 'T', ctScore: 0, tScore: 1 });
});

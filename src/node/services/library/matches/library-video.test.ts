/*
 * Checks which scores can end a match, how a stored score gains its last round, and which events
 * become markers of a listed match. The helpers build rounds whose start and end carry matching
 * scores and times, so each case names only what it is about.
 */
import { expect, test } from 'vitest';
import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import { isFinalScore } from './final-score.ts';
import { libraryVideoOf } from './library-video.ts';

// The rows lie on both sides of each rule: the win just past half, the draw, overtime with halves
// of three rounds, and the shorter wingman halves.
test.each([
  { score: [13, 11], final: true },
  { score: [4, 13], final: true },
  { score: [12, 12], final: true },
  { score: [13, 12], final: false },
  { score: [12, 5], final: false },
  { score: [14, 12], final: false },
  { score: [16, 13], final: true },
  { score: [15, 15], final: true },
  { score: [19, 17], final: true },
  { score: [9, 3], mode: 'wingman', final: true },
  { score: [8, 8], mode: 'wingman', final: true },
  { score: [8, 3], mode: 'wingman', final: false },
] as const)('$score.0:$score.1 ends a match: $final', ({ score: [ctScore, tScore], final, ...rest }) => {
  // Rows without a mode are checked as competitive.
  expect(isFinalScore({ ctScore, tScore }, 'mode' in rest ? rest.mode : 'competitive')).toBe(final);
});

/**
 * Each round gets 100 seconds, so rounds don't overlap as long as `second` stays below 100. Round
 * 18, second 90 is at 1,890,000 ms.
 */
const at = (round: number, second: number) => ({ round, timestamp: (round * 100 + second) * 1000 });
const file = { path: '/m.mkv', name: 'm.mkv', size: 1, created: 2 };
/**
 * The start has the score before the round and the end the score after it: `round(18, 12, 5,
 * 'CT')` goes from 12:5 to 13:5.
 */
const round = (number: number, ctScore: number, tScore: number, winTeam: 'CT' | 'T'): MatchEvent[] => [
  { type: 'roundStart', ...at(number, 0), playerTeam: 'CT', ctScore, tScore },
  {
    type: 'roundEnd',
    ...at(number, 90),
    winTeam,
    ctScore: ctScore + Number(winTeam === 'CT'),
    tScore: tScore + Number(winTeam === 'T'),
  },
];
const metadata = { id: 'm', mapName: 'de_nuke', ctScore: 12, tScore: 5, timestamp: 9 };

// In the first row the end's own 13:5 is final and is taken over. In the second, 12:6 isn't final,
// so the point comes from comparing with the round's start. In the third the events would give T a
// point, but a stored 13:5 is already final.
test.each([
  { name: 'the last round', stored: [12, 5], events: round(18, 12, 5, 'CT'), want: [13, 5] },
  { name: 'the winner of the last round', stored: [12, 5], events: round(18, 12, 5, 'T'), want: [12, 6] },
  { name: 'nothing in a whole match', stored: [13, 5], events: round(18, 12, 5, 'T'), want: [13, 5] },
  { name: 'nothing without rounds', stored: [3, 5], events: [], want: [3, 5] },
])('the score gains $name', ({ stored: [ctScore = 0, tScore = 0], events, want }) => {
  const listed = libraryVideoOf(file, { metadata: { ...metadata, ctScore, tScore }, events });
  expect([listed.metadata.ctScore, listed.metadata.tScore]).toEqual(want);
});

// Without stored metadata the score stays 0:0, although T won the round, and the timestamp is the
// file's `created`. Bob's kill is left out, and Zoë's death at second 40 closes the clutch she
// began at second 30, with its size carried over.
test('the markers are the player’s own, and a clutch that the enemy ended was lost', () => {
  const kill = { type: 'kill', weapon: 'awp', isHeadshot: false, roundKillCount: 1 } as const;
  const clutch = { type: 'clutchStart', playerName: 'Zoë', enemiesAlive: 2, clutchSize: 2 } as const;
  const listed = libraryVideoOf(file, {
    events: [
      ...round(1, 0, 0, 'T'),
      { ...kill, ...at(1, 10), playerName: 'Zoë' },
      { ...kill, ...at(1, 20), playerName: 'Bob' },
      { type: 'freezetimeEnd', ...at(1, 5), playerEquipValue: 800 },
      { ...clutch, ...at(1, 30) },
      { type: 'death', ...at(1, 40), playerName: 'Zoë' },
    ],
    audioOnly: true,
    demoOnly: true,
  });
  expect(listed).toMatchObject({
    id: '',
    metadata: { id: '', mapName: '', ctScore: 0, tScore: 0, timestamp: 2 },
    povPlayerName: 'Zoë',
    demoOnly: true,
    killMarkers: [at(1, 10)],
    equipmentMarkers: [{ ...at(1, 5), playerEquipValue: 800 }],
    clutchMarkers: [{ type: 'clutchStart' }, { type: 'clutchLoss', ...at(1, 40), clutchSize: 2 }],
  });
  expect(listed.killMarkers).toHaveLength(1);
});

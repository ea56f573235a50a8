/*
 * Checks the small functions that turn match data into short texts: initials, weapon names, the
 * round clock, tagged text and the captions of team tiles. Most run as tables of input and
 * expected text, chosen at the edges where a function changes its answer.
 */
import { expect, test } from 'vitest';
import { initials } from './initials.ts';
import { type MemberPov, type MemberView, memberViewLabel, type TeamMember } from './member-view-label.ts';
import { gameClock } from './game-clock.ts';
import { textTokens } from './text-tokens.ts';
import { weaponLabel } from './weapon-label.ts';

// `[TVX]` has nothing left without its tag, so the whole name is used after all. `Нико` has no
// Latin letters to pick from and gives its first two characters.
test.each([
  { name: '[TVX] korvo vale', expected: 'KV' },
  { name: 'korvo', expected: 'KO' },
  { name: '*~ k', expected: 'K' },
  { name: '[TVX]', expected: 'TV' },
  { name: 'Нико', expected: 'НИ' },
  { name: '  ', expected: '?' },
])('"$name" is $expected', ({ name, expected }) => {
  expect(initials(name)).toBe(expected);
});

// Unknown names come back unchanged, and `__proto__` must not find what plain objects inherit.
test.each([
  ['weapon_m4a1_silencer', 'M4A1-S'],
  ['knife_t', 'Knife'],
  ['new_gun', 'new_gun'],
  ['__proto__', '__proto__'],
])('the weapon %s is called %s', (weapon, label) => {
  expect(weaponLabel(weapon)).toBe(label);
});

/**
 * Round 2 starts at 5200, while round 1 still keeps the clock until 5000 + 5 × 64 = 5320.
 */
const rounds = [
  { round: 1, startTick: 0, freezeEndTick: 960, endTick: 5000 },
  { round: 2, startTick: 5200, freezeEndTick: 6160, endTick: 9000 },
];
// Tick 538 is 422 ticks before the freeze ends, 6.6 s, rounded to 7. Tick 5320 is 68 s after it,
// so 115 − 68 leaves 0:47; one tick later round 2 takes over. Far behind the last round the clock
// stays at zero.
test.each([
  { tick: 960 - 422, clock: 'Freeze 0:07', round: 1 },
  { tick: 960, clock: '1:55', round: 1 },
  { tick: 5000 + 320, clock: '0:47', round: 1 },
  { tick: 5000 + 321, clock: 'Freeze 0:13', round: 2 },
  { tick: 99_999, clock: '0:00', round: 2 },
])('tick $tick shows $clock of round $round', ({ tick, clock, round }) => {
  expect(gameClock(tick, rounds)).toEqual({ round, clock });
});
test('without a round the clock counts up, and a missing tickrate is 64', () => {
  expect(gameClock(64 * 75, [], 0)).toEqual({ round: 0, clock: '1:15' });
});

test.each([
  { text: 'Go #reload, @marek', runs: ['Go ', '#reload', ', ', '@marek'] },
  { text: 'a#b #c', runs: ['a#b ', '#c'] },
  { text: `#${'x'.repeat(33)}`, runs: [`#${'x'.repeat(32)}`, 'x'] },
  { text: '#', runs: ['#'] },
  { text: undefined, runs: [] },
])('splits "$text"', ({ text, runs }) => {
  const tokens = textTokens(text);
  expect(tokens.map((token) => token.text)).toEqual(runs);
  expect(tokens.filter((token) => token.kind === 'tag').every((token) => /^#./.test(token.text))).toBe(true);
});

const video = { mediaKind: 'video', coverage: { partialStart: false, partialEnd: false } };
/**
 * Cut at both ends, yet its caption names only the start: `R4+`.
 */
const late = { mediaKind: 'video', coverage: { partialStart: true, firstRound: 4, partialEnd: true, lastRound: 20 } };
const early = { mediaKind: 'video', coverage: { partialStart: false, partialEnd: true, lastRound: 20 } };
type Tile = { member: TeamMember<MemberPov>; view: MemberView; tick?: number; text: string };
test.each<Tile>([
  { member: { inMatch: false }, view: 'pov', text: 'Not in match' },
  { member: { inMatch: false, pov: video }, view: 'pov', text: 'POV video' },
  { member: { inMatch: true }, view: '2d', text: '2D follow' },
  { member: { inMatch: true }, view: 'pov', text: '2D only' },
  { member: { inMatch: true, pov: late }, view: '2d', text: 'POV · R4+' },
  { member: { inMatch: true, pov: early }, view: '2d', text: 'POV · R1–20' },
  { member: { inMatch: true, pov: early }, view: 'pov', tick: 9000, text: 'Ends in R20' },
  { member: { inMatch: true, pov: { mediaKind: 'audio' } }, view: '3d', text: 'Comms + 2D' },
  { member: { inMatch: true, pov: { mediaKind: 'demo' } }, view: '3d', text: '3D follow' },
])('a tile reads $text', ({ member, view, tick, text }) => {
  // `povGapAt` reports a gap whatever it is asked, so the other rows also show that a gap stays
  // out of their captions.
  const label = memberViewLabel(member, { view, tick, povGapAt: () => 'Ends in R20' });
  expect(label).toEqual({ text, unavailable: text === 'Not in match' || text === 'Ends in R20' });
});

/*
 * Runs the gap search and the card text together on a made-up match of four rounds of 100 s each.
 * Every row gives the spans that the video covers and a moment in it, and expects a title, or no
 * card at all.
 */
import { expect, test } from 'vitest';
import { coverageCard, coverageGapAt } from './coverage-gap.ts';

/**
 * Video seconds and demo ticks both start at zero here, 64 ticks to a second, so a time in a row
 * can be read as either.
 */
const span = (start: number, end: number) => ({ start, end, startTick: start * 64, endTick: end * 64 });
/**
 * The freeze ends 15 s in, which decides what counts as missing: with spans up to 95 and from 310,
 * rounds 2 and 3 do, while round 1 was already under way and round 4 isn't over.
 */
const round = (number: number, start: number, end: number) => ({
  round: number,
  startTick: start * 64,
  freezeEndTick: (start + 15) * 64,
  endTick: end * 64,
});
const rounds = [round(1, 0, 100), round(2, 100, 200), round(3, 200, 300), round(4, 300, 400)];
/**
 * `death(150.5)` lies 32 ticks past a span that ends at 150 and still counts as its death;
 * `death(152)`, 128 ticks past, doesn't.
 */
const death = (seconds: number, victimSteamId = 'me') => ({
  tick: seconds * 64,
  round: 2,
  victimSteamId,
  weapon: 'awp',
  headshot: false,
});

type Case = {
  name: string;
  spans: ReturnType<typeof span>[];
  at: number;
  kills?: ReturnType<typeof death>[];
  title?: string;
  skip?: string;
};

test.each<Case>([
  { name: 'nothing known', spans: [], at: 5 },
  { name: 'late by less than 2 s', spans: [span(1.5, 100)], at: 1 },
  { name: 'late', spans: [span(110, 200)], at: 1, title: "Zoë's POV starts at Round 2", skip: 'Skip to Round 2' },
  { name: 'covered', spans: [span(0, 100)], at: 50 },
  { name: 'over', spans: [span(0, 100)], at: 100, title: "That's the end of Zoë's POV", skip: 'Nothing after this' },
  { name: 'a blink', spans: [span(0, 100), span(101.9, 200)], at: 101 },
  {
    name: 'dead, with rounds missing too',
    spans: [span(0, 150), span(310, 400)],
    at: 160,
    kills: [death(150.5), death(20, 'other')],
    title: 'Zoë died in Round 2',
    skip: 'Skip to Round 4',
  },
  {
    name: 'died too long after',
    spans: [span(0, 150), span(210, 400)],
    at: 160,
    kills: [death(152)],
    title: 'Zoë survived Round 2',
  },
  {
    name: 'rounds missing',
    spans: [span(0, 95), span(310, 400)],
    at: 160,
    kills: [],
    title: 'No POV for Rounds 2 and 3',
  },
  { name: 'kills not known', spans: [span(0, 150), span(152, 400)], at: 150, title: 'No POV for the rest of Round 2' },
])('the card tells what is missing: $name', ({ spans, at, kills, title, skip }) => {
  const gap = coverageGapAt(spans, at, { povSteamId: 'me', rounds, kills });
  const card = gap && coverageCard(gap, 'Zoë');
  // A row without a title expects undefined, so it passes only when no gap is found.
  expect(card?.title).toBe(title);
  if (skip) expect(card?.skipLabel).toBe(skip);
});

/*
 * Compares whole titles against a fixed `now`, so that words such as Today do not depend on the
 * day the tests run.
 */
import { expect, test } from 'vitest';
import { matchTitle } from './match-title.ts';

/**
 * Months count from zero: 10 is November.
 */
const now = new Date(2025, 10, 9, 22, 0).getTime();
const at = (...date: [number, number, number, number, number]) => new Date(...date).getTime();

// With `playerTeam` T the 13 comes first; without a team, CT's 9 does.
test.each([
  {
    metadata: { mapName: 'de_mirage', ctScore: 9, tScore: 13, playerTeam: 'T', timestamp: at(2025, 10, 9, 0, 5) },
    title: 'Mirage 13–9 · Today 00:05',
  },
  {
    metadata: { mapName: 'de_dust2', ctScore: 9, tScore: 13, timestamp: at(2025, 10, 8, 23, 15) },
    title: 'Dust 2 9–13 · Yesterday 23:15',
  },
  { metadata: { timestamp: at(2025, 10, 4, 12, 0) }, title: 'scrim.mkv · Tue 4 Nov' },
  { metadata: {}, title: 'scrim.mkv · 4 Nov 2024' },
] as const)('$title', ({ metadata, title }) => {
  expect(matchTitle({ name: 'scrim.mkv', created: at(2024, 10, 4, 12, 0), metadata }, now)).toBe(title);
});

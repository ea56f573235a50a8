/*
 * Renders both components to static markup and compares only the text left once the tags are gone,
 * so classes, colours and the aria-label can change without breaking these tests.
 */
import { createElement } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { MatchScore, ResultBadge } from './match-badges.tsx';

const textOf = (markup: string) => markup.replace(/<[^>]*>/g, '');

test.each([
  { result: 'win', says: 'W' },
  { result: 'loss', says: 'L' },
  { result: 'tie', says: 'T' },
  { result: null, says: '' },
] as const)('a $result has the badge "$says"', ({ result, says }) => {
  expect(textOf(renderToStaticMarkup(createElement(ResultBadge, { result })))).toBe(says);
});

test('a score is told from the side of the player, and not without one', () => {
  const metadata = { id: '1', mapName: 'de_nuke', ctScore: 4, tScore: 13, timestamp: 0 };
  // Called without an argument it passes playerTeam as undefined, which has to give empty text
  // rather than a score told from either side.
  const scoreOf = (playerTeam?: 'T') =>
    textOf(renderToStaticMarkup(createElement(MatchScore, { metadata: { ...metadata, playerTeam } })));
  expect([scoreOf('T'), scoreOf()]).toEqual(['13–4', '']);
});

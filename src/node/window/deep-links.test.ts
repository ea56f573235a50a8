/*
 * Opens one link per case in a router whose four callbacks all write to the same list, so a single
 * string shows both which callback ran and what it was given.
 */
import { expect, test } from 'vitest';
import { createDeepLinkRouter } from './deep-links.ts';

// `team` and `team/` differ only in the URL's path, empty or `/`. A link without a code still
// reaches `joinTeam`, with an empty string.
test.each([
  { link: 'tolvanex://coach/pair?code=%20AB12%20', expected: 'pair AB12' },
  { link: 'tolvanex://coach/claim?code=x', expected: 'claim x' },
  { link: 'tolvanex://team/join?code=x', expected: 'join x' },
  { link: 'tolvanex://team?code=x', expected: 'join x' },
  { link: 'tolvanex://team/', expected: 'join ' },
  { link: 'tolvanex://coach/delete?code=x', expected: 'Unrecognized deep link route: coach/delete' },
  { link: 'tolvanex://__proto__', expected: 'Unrecognized deep link route: __proto__' },
  { link: 'tolvanex', expected: 'Ignoring malformed deep link: tolvanex' },
  { link: 'https://coach/pair?code=x', expected: 'Ignoring malformed deep link: https://coach/pair?code=x' },
])('$link', ({ link, expected }) => {
  const heard: string[] = [];
  const open = createDeepLinkRouter({
    pairCoach: (code) => heard.push(`pair ${code}`),
    claimShare: (code) => heard.push(`claim ${code}`),
    joinTeam: (code) => heard.push(`join ${code}`),
    warn: (message) => heard.push(message),
  });
  open(link);
  // Comparing the whole list also shows that no second callback ran.
  expect(heard).toEqual([expected]);
});

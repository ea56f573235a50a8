/*
 * Checks that plain keys give their verb and that Ctrl or Meta takes it away.
 */
import { expect, test } from 'vitest';
import { listVerb } from './list-keys.ts';

test.each([
  { key: '1', verb: 'keep' },
  { key: '!', verb: 'file' },
  { key: 'Delete', verb: 'delete' },
  { key: 'f', ctrlKey: true, verb: undefined },
  { key: '2', ctrlKey: true, verb: undefined },
  { key: 'f', metaKey: true, verb: undefined },
])('$key means $verb', ({ verb, ...press }) => {
  // The press is spread last, so its modifier wins.
  expect(listVerb({ ctrlKey: false, altKey: false, metaKey: false, ...press })).toBe(verb);
});

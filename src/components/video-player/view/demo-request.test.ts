/*
 * Runs demoPromptOf on answers that differ from a neutral one only in the fields a case names.
 */
import { expect, test } from 'vitest';
import { demoPromptOf } from './demo-request.ts';

/**
 * Unchanged, this ends in 'unavailable' with the default message. The match is partial, so keys a
 * case doesn't list go unchecked.
 */
const answer = { started: false, missingSources: [], waitingForCs2Exit: false };

test.each([
  { change: { started: true, waitingForCs2Exit: true }, expected: { state: 'queued', waitingForCs2Exit: true } },
  { change: { missingSources: ['valve', 'faceit'] }, expected: { state: 'server' } },
  {
    change: { missingSources: ['valve'] },
    expected: { state: 'unavailable', message: "We couldn't find a demo for this match.", missing: ['valve'] },
  },
  { change: { unavailableReason: 'Too old.' }, expected: { state: 'unavailable', message: 'Too old.' } },
])('asking for a demo ends in $expected.state', ({ change, expected }) => {
  expect(demoPromptOf({ ...answer, ...change })).toMatchObject(expected);
});

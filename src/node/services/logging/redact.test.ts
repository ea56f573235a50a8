/*
 * Runs redact over single log lines, and redactValue over a nested value, and compares the exact
 * text that is left. Each row of the table pairs a line with its cleaned form.
 */
import { inspect } from 'node:util';
import { expect, test } from 'vitest';
import { redact, redactValue } from './redact.ts';

// Rows with two equal sides guard against hiding too much: a ? or # in a file name stays, and so
// does tokens: 3, because the s keeps the secret name from ending there.
test.each([
  ['GET https://api.example/v1/a?key=1&b=2 failed', 'GET https://api.example/v1/a failed'],
  ['at "https://me:pw@host.example:81/x#part".', 'at "https://host.example:81/x".'],
  ['Unrecognized link: tolvanex://coach/pair?code=AB12', 'Unrecognized link: tolvanex://coach/pair'],
  ['file:///home/a/what? #2.mkv is gone', 'file:///home/a/what? #2.mkv is gone'],
  ['file-stream://file:///home/a?b.mkv', 'file-stream://file:///home/a?b.mkv'],
  [String.raw`cannot open C:\Videos\nuke (13-9).mkv`, String.raw`cannot open C:\Videos\nuke (13-9).mkv`],
  ['GET /?token=abc&v=2', 'GET /?token=***&v=2'],
  ['Authorization: Bearer abcdef123456', 'Authorization: Bearer ***'],
  ['{"refreshToken":"a b","name":"x"}', '{"refreshToken":***,"name":"x"}'],
  [String.raw`{"token":"a\"b\\","n":1}`, '{"token":***,"n":1}'],
  ['answer: {"token":"cut o', 'answer: {"token":***'],
  [inspect({ client_secret: "it's", left: 1 }), '{ client_secret: ***, left: 1 }'],
  ['cookie=abc; path=/', 'cookie=***; path=/'],
  ['Steam gave eyJhbGciOiJFZERTQSJ9.eyJpc3MiOiJ4In0.c2ln back', 'Steam gave *** back'],
  ['key sk-or-v1-0123456789abcdef is refused', 'key *** is refused'],
  ['ai: input_tokens=120, tokens: 3', 'ai: input_tokens=120, tokens: 3'],
  ['The token expired', 'The token expired'],
])('%s', (line, expected) => {
  expect(redact(line)).toBe(expected);
  // Cleaning twice must change nothing. Without the exception for bearer, a second pass would make
  // Authorization: *** *** of the eighth row.
  expect(redact(expected)).toBe(expected);
});

test('parts of a value are cleaned too', () => {
  // As mere text x would stay; its name, apiKey, hides it.
  expect(redactValue({ a: [{ apiKey: 'x', url: 'https://h.example/?a=1', n: 1, none: null }] })).toEqual({
    a: [{ apiKey: '***', url: 'https://h.example/', n: 1, none: null }],
  });
});

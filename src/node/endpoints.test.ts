/*
 * Checks how the address of a service is read: an encrypted or loopback address passes without its
 * last slash, while anything else turns into an empty string with one warning.
 */
import { expect, test } from 'vitest';
import { readEndpoints } from './endpoints.ts';

test('nothing has an address unless one is configured', () => {
  expect(new Set(Object.values(readEndpoints(() => {}, {}, {})))).toEqual(new Set(['']));
});

test.each([
  { given: 'https://api.example/v1/', expected: 'https://api.example/v1' },
  { given: 'wss://api.example', expected: 'wss://api.example' },
  { given: 'http://127.0.0.1:81', expected: 'http://127.0.0.1:81' },
  { given: 'ws://[::1]:81', expected: 'ws://[::1]:81' },
  { given: 'http://api.example', expected: '', warned: true },
  { given: 'http://127.0.0.1.example', expected: '', warned: true },
  { given: 'file:///etc', expected: '', warned: true },
  { given: 'nonsense', expected: '', warned: true },
  { given: '', expected: '' },
])('"$given"', ({ given, expected, warned = false }) => {
  let said = false;
  const warn = () => void (said = true);
  // The built address is there to lose. A variable that is set, even to an empty or refused text,
  // doesn't fall back to it.
  expect(readEndpoints(warn, { TOLVANEX_TEAM_API_URL: given }, { team: 'https://built.example' }).team).toBe(expected);
  expect(readEndpoints(() => {}, {}, { team: given }).team).toBe(expected);
  expect(said).toBe(warned);
});

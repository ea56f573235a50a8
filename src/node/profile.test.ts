/*
 * Checks how `TOLVANEX_PROFILE` shapes the data folder's path, with the platform given so that
 * `XDG_CONFIG_HOME` is the base.
 */
import { expect, test } from 'vitest';
import { profileFolder } from './profile.ts';

// In `../../etc` both slashes turn into underscores and the dots stay.
test.each([
  { name: 'the usual place', profile: undefined, expected: '/config/Tolvanex' },
  { name: 'a second profile by name', profile: 'coach 2', expected: '/config/Tolvanex-coach 2' },
  { name: 'a name that tries to leave', profile: '../../etc', expected: '/config/Tolvanex-.._.._etc' },
  { name: 'a whole folder', profile: '/tmp/p', expected: '/tmp/p' },
])('$name', ({ profile, expected }) => {
  expect(profileFolder({ XDG_CONFIG_HOME: '/config', TOLVANEX_PROFILE: profile }, 'linux')).toBe(expected);
});

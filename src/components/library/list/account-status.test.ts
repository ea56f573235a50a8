/*
 * Checks the label for no account, for either one, for both, and for a Steam code that is refused.
 */
import { expect, test } from 'vitest';
import { accountStatus } from './account-status.ts';

const faceitUser = { id: '1', nickname: 'korvo' };
const matchHistory = { steam64: '7656', knownCode: '', connectedAt: 0, checkedAt: 0, pendingCodes: [] };

// The last case has no Faceit either: the new code comes before the missing account.
test.each([
  { accounts: {}, says: 'Connect Steam or Faceit' },
  { accounts: { faceitUser }, says: 'Connect Steam' },
  { accounts: { matchHistory }, says: 'Connect Faceit' },
  { accounts: { matchHistory, faceitUser }, says: 'Steam and Faceit' },
  { accounts: { matchHistory: { ...matchHistory, badAuthCode: true } }, says: 'Steam needs a new code' },
])('$says', ({ accounts, says }) => expect(accountStatus(accounts).label).toBe(says));

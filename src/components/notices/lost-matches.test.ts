/*
 * Checks the wording for a match that wasn't saved and the grouping of such matches under one lead
 * notice. Both functions under test are pure, so fixed times and plain objects are enough.
 */
import { expect, test } from 'vitest';
import { type BackgroundNotice, groupLostMatches, lostMatchNote } from './lost-matches.ts';

/**
 * Months count from 0, so this is 5 January at 22:00. The match was played twenty minutes earlier,
 * on the same day, hence 'Today 21:40'.
 */
const now = new Date(2026, 0, 5, 22).getTime();
const match = {
  dateMs: new Date(2026, 0, 5, 21, 40).getTime(),
  mapName: 'de_nuke',
  isInLibrary: false,
  isImporting: false,
};

test.each([
  { facts: {}, says: 'Your Today 21:40 Nuke can still get its 2D replay.', off: undefined },
  { facts: { isImporting: true }, says: 'Your Today 21:40 Nuke is getting its 2D replay.', off: 'Importing it now' },
  {
    facts: { isImporting: true, isInLibrary: true },
    says: 'Your Today 21:40 Nuke has its 2D replay in your matches.',
    off: "It's in your matches",
  },
])('$says', ({ facts, says, off }) => {
  expect(lostMatchNote({ ...match, ...facts }, now)).toEqual({ note: says, actionDisabledReason: off });
});

test('matches that one trouble has cost are told together', () => {
  const dismiss = (key: string) => ({ type: 'dismiss', key });
  const lost = (key: string, more: Partial<BackgroundNotice>) => ({ key, dismissAction: dismiss(key), ...more });
  // One lost match stands before the lead and one after it, with a stranger between, so the
  // grouping can't depend on neighbours.
  const notices: BackgroundNotice[] = [
    lost('lost-1', { mapName: 'Nuke', action: { type: 'import-lost-match' } }),
    { key: 'other' },
    lost('lead', {}),
    lost('lost-2', { action: { type: 'reveal' }, rawError: 'EIO' }),
  ];
  const roles = {
    isLead: ({ key }: BackgroundNotice) => key === 'lead',
    isLost: ({ key }: BackgroundNotice) => key.startsWith('lost'),
  };
  const [other, lead, ...rest] = groupLostMatches(notices, roles);
  // The lead keeps its place after 'other', and the lost ones are gone from the list.
  expect([other?.key, lead?.key, rest]).toEqual(['other', 'lead', []]);
  expect(lead).toMatchObject({
    followUps: [
      { key: 'lost-1', note: "Your Nuke match wasn't saved.", action: { type: 'import-lost-match' } },
      { key: 'lost-2', note: "That match wasn't saved.", rawError: 'EIO' },
    ],
    dismissAction: { type: 'dismiss-together', actions: [dismiss('lead'), dismiss('lost-1'), dismiss('lost-2')] },
  });
  // Its action was 'reveal', and only 'import-lost-match' is carried over to a follow-up.
  expect(lead?.followUps?.[1]).not.toHaveProperty('action');
  // The first two notices include no lead, so the lost match stays a notice of its own.
  expect(groupLostMatches(notices.slice(0, 2), roles)).toHaveLength(2);
});

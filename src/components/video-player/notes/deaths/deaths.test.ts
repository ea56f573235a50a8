/*
 * Checks the parts behind the list of deaths without drawing it: how markers become items, how
 * grades are counted in words, how the overlay treats late answers, and how the coach's markup is
 * split into lines. The marker data is shared by the first test's two calls; the overlay test
 * makes an instance of its own, so no choice leaks in from elsewhere.
 */
import { expect, test } from 'vitest';
import type { LibraryVideo } from '../../../../shared/records/library.ts';
import { gradeChips } from './coach-grades.ts';
import { CoachOverlay } from './coach-overlay.ts';
import { coachLines } from './coach-text.ts';
import { deathItems } from './death-items.ts';

const marker = (round: number, timestamp: number) => ({ type: 'death', playerName: 'Zoë', round, timestamp });
/**
 * Out of order on purpose, and with a death in round 0, which gets no item.
 */
const markers = {
  deathMarkers: [marker(1, 9000), marker(0, 500), marker(1, 7000), marker(2, 12_000)],
  roundMarkers: [marker(1, 5000), marker(2, 11_000)],
} as unknown as Pick<LibraryVideo, 'deathMarkers' | 'roundMarkers'>;

test('deaths are named by their round and order, and find their moments', () => {
  // Both moments hang on the same death; the one whose subject is `povSteamId` has to win, though
  // it comes second.
  const moments = [
    { id: 'other', seconds: 0, anchor: 'death:1:1', subjectSteamId: 'b' },
    { id: 'own', seconds: 0, anchor: 'death:1:1', subjectSteamId: 'a' },
  ];
  // The video starts at 8000, so the death at 9000 is at second 1, while the one at 7000 would be
  // at -1 and is held at 0. Time into the round counts from its marker: 7000 - 5000 = 2000.
  // Indexes follow time within the round, not the order of the markers.
  const items = deathItems({ ...markers, clock: { videoStartTime: 8000 }, moments, povSteamId: 'a' });
  expect(items.map(({ id, videoTime, intoRoundMs, moment }) => [id, videoTime, intoRoundMs, moment?.id])).toEqual([
    ['death:1:0', 0, 2000, undefined],
    ['death:1:1', 1, 4000, 'own'],
    ['death:2:0', 4, 1000, undefined],
  ]);
  expect(deathItems({ ...markers, clock: undefined })).toEqual([]);
});

test('grades that nobody got have no chip', () => {
  const none = { mistakes: 0, questionable: 0, unlucky: 0, reasonable: 0, ungraded: 0 };
  expect(gradeChips({ ...none, mistakes: 1, reasonable: 2 })).toEqual(['1 mistake', '2 fine']);
  expect(gradeChips({ ...none, mistakes: 3 })).toEqual(['3 mistakes']);
});

test('an answer about a death that is no longer shown counts for nothing', async () => {
  const overlay = new CoachOverlay();
  const verdict = { round: 1, victimSteamId: 'a', attackerSteamId: 'b', grade: null, mistakeType: null };
  const answers: (() => void)[] = [];
  // Keeps each promise's resolver, so that the test decides when an answer arrives.
  const ask = () =>
    new Promise<{ exposure: [] }>((resolve) => {
      answers.push(() => resolve({ exposure: [] }));
    });
  const first = overlay.choose('/a.mkv', { ...verdict, killTick: 1 }, ask);
  const second = overlay.choose('/a.mkv', { ...verdict, killTick: 2 }, ask);
  // The first answer comes once the second death is already chosen, so exposure must still be
  // null, not an empty list.
  answers[0]!();
  await first;
  expect(overlay.get()).toMatchObject({ killTick: 2, exposure: null });
  answers[1]!();
  await second;
  expect(overlay.get()?.exposure).toEqual([]);
});

test('light markup becomes lines', () => {
  // Numbered and dashed lines both become bullets, the blank line vanishes, and a # without a
  // space after it is plain text.
  expect(coachLines('## Plan\n\n1. Wait\n- Peek\n#tag')).toEqual([
    { kind: 'heading', text: 'Plan' },
    { kind: 'bullet', text: '• Wait' },
    { kind: 'bullet', text: '• Peek' },
    { kind: 'paragraph', text: '#tag' },
  ]);
});

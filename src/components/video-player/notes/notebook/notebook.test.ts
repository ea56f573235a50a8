/*
 * Checks the notebook's pure functions on small made-up notes: entries, scopes, sessions, review
 * groups and the framing of snapshots. The helpers build on each other: `entry` passes a note with
 * a few changed fields and a bare match to `notebookEntry`, so the later tests run on real
 * entries.
 */
import { expect, test } from 'vitest';
import type { LibraryNotes } from '../../../../shared/records/library.ts';
import type { ListedNote, UtilitySnapshot } from '../../../../shared/records/note.ts';
import { type NotebookEntry, notebookEntry } from './notebook-entry.ts';
import { isInScope, type NotebookScope, scopeTitle } from './notebook-scopes.ts';
import { noteSessions } from './note-sessions.ts';
import { reviewGroups } from './review-groups.ts';
import { snapshotFraming } from './snapshot-framing.ts';

/**
 * Has no metadata, so an entry's map can come from nothing but its snapshot, and its label falls
 * back to the video's name.
 */
const match = (name: string) =>
  ({ videoName: name, videoPath: `/${name}.mkv`, videoExists: true, metadata: null, notes: [] }) as LibraryNotes;
/**
 * The id follows `createdAt`, which lets a test read the time back from an id. Notes with the same
 * time would share an id.
 */
const note = (changes: Partial<ListedNote>): ListedNote => ({
  v: 2,
  id: String(changes.createdAt ?? 1),
  videoSrc: 'file:///a.mkv',
  timestamp: 0,
  content: '',
  createdAt: 1,
  ...changes,
});
const entry = (changes: Partial<ListedNote>, of = 'a') => notebookEntry(note(changes), match(of));

const smoke: UtilitySnapshot = {
  v: 1,
  kind: 'utility',
  map: 'de_mirage',
  round: 1,
  tick: 1,
  grenade: 'smoke',
  landing: { x: 0, y: 0, z: 0 },
  place: 'Jungle',
  throwFrom: 'T Ramp',
  thrower: { side: 'T' },
};

test('an entry knows its map, its side and all that a search may look for', () => {
  const found = entry({
    snapshot: smoke,
    content: 'Early #A-Execute',
    replies: [{ id: '1', content: 'ok', createdAt: 1 }],
  });
  expect(found).toMatchObject({ mapName: 'de_mirage', side: 'T', kind: 'throw', place: 'Jungle', matchLabel: 'a' });
  for (const word of ['smoke', 'jungle', 't ramp', 'mirage', '#a-execute', 'ok'])
    expect(found.haystack).toContain(word);
});

// The entry is a smoke for Jungle on Mirage, tagged `#Early`, without an author. Lineups without a
// map match it, while Palace fails on the place alone.
test.each<[NotebookScope, string, boolean]>([
  [{ kind: 'lineups', map: 'de_mirage', place: 'Jungle' }, 'Lineups, Mirage · Jungle', true],
  [{ kind: 'lineups', map: 'de_nuke' }, 'Lineups, Nuke', false],
  [{ kind: 'lineups' }, 'Your lineups', true],
  [{ kind: 'place', map: 'de_mirage', place: 'Palace' }, 'Mirage · Palace', false],
  [{ kind: 'tag', tag: 'early' }, '#early', true],
  [{ kind: 'coaches' }, 'From coaches', false],
  [{ kind: 'pro-utility', map: 'de_mirage' }, 'Pro utility on Mirage', false],
])('scope %j', (scope, title, holds) => {
  expect(scopeTitle(scope)).toBe(title);
  expect(isInScope(entry({ snapshot: smoke, content: '#Early' }), scope)).toBe(holds);
});

test('notes around the headers of one author are one session', () => {
  const minute = 60_000;
  const at = (minutes: number, content: string, author?: string) =>
    entry({ createdAt: minutes * minute, content, author });
  // The headers are 15 minutes apart in one match, under the limit of 20, so they form one run. It
  // reaches from 2 minutes before the first to 10 after the last, 98 to 125: 99 and 120 are in,
  // 200 is out, and Marek's note is out by its author.
  const entries = [
    at(99, 'just before'),
    at(100, 'Review session 1'),
    at(101, 'somebody else', 'Marek'),
    at(115, 'Review session 2'),
    at(120, 'after'),
    at(200, 'much later'),
  ];
  const sessions = noteSessions(entries);
  expect([...sessions.keys()].map((id) => Number(id) / minute)).toEqual([99, 100, 115, 120]);
  expect(new Set(sessions.values())).toEqual(new Set([{ id: `before-${100 * minute}`, startedAt: 100 * minute }]));
});

test('the answers of a review stand in the order of its matches, behind one that tells something', () => {
  const review = { id: 'r', label: 'Week 3' };
  const answer = (createdAt: number, timestamp: number, of: string, content = 'text') =>
    entry({ review, createdAt, timestamp, content }, of);
  const group = reviewGroups([
    answer(4, 1, 'b'),
    answer(2, 50, 'a'),
    answer(1, 3, 'a', 'Predicted: right'),
    answer(3, 9, 'a'),
    entry({ createdAt: 9 }),
  ]).get('r')!;
  // Match `a` began at 1 and `b` at 4, so `a` goes first, ordered by timestamp: 9 before 50. The
  // outcome goes last although it was written first.
  expect(group.notes.map(({ createdAt }: NotebookEntry) => createdAt)).toEqual([3, 2, 4, 1]);
  // The note without a review is left out, or `writtenAt` would be 9.
  expect(group).toMatchObject({ id: 'review:r', matchCount: 2, writtenAt: 4, matchLabel: 'a' });
});

const board = { ...smoke, view: '2d' as const };
const line = [{ color: '#ffffff', points: [0.2, 0.2, 0.4, 0.2] }];
// The throw spans 0.4 at its widest: 1.22 * 0.4 / 2 = 0.244. A single point has no extent and gets
// the smallest half, 0.08. The drawing would need 1.2 * 0.2 / 2 = 0.12, but zoom stops at 0.5 / 4
// = 0.125.
test.each([
  {
    name: 'a throw',
    snapshot: board,
    points: [
      { x: 0.2, y: 0.2 },
      { x: 0.6, y: 0.4 },
    ],
    half: 0.244,
  },
  { name: 'a short throw', snapshot: board, points: [{ x: 0.2, y: 0.2 }], half: 0.08 },
  { name: 'a drawing', snapshot: smoke, points: [], drawing: line, half: 0.125 },
  {
    name: 'a given view, never beyond the map',
    snapshot: smoke,
    points: [],
    start: { x: 0, y: 0, half: 2 },
    half: 0.5,
  },
  { name: 'nothing', snapshot: smoke, points: [], half: 0.5 },
])('a small board shows $name', ({ half, ...input }) => {
  expect(snapshotFraming(input).half).toBeCloseTo(half);
});

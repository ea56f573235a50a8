/*
 * Checks the library tree from stored nodes to the rows on screen: building it, sorting it,
 * projecting it with a search or filter, dropping rows, and narrowing it to a coaching link. Small
 * makers produce videos and nodes whose ids double as file names, and shape() turns a result into
 * one string, so a wrong parent and a wrong order both fail the same comparison. Two fixtures are
 * shared: stored with videos for sorting, and library for the view, the counts and the drops.
 */
import { expect, test } from 'vitest';
import { folderNode, matchNode } from '../../../shared/library/tree-edits.ts';
import type { LibraryVideo, VideoTreeNode } from '../../../shared/records/library.ts';
import { coachingLinkScope } from './coaching-scope.ts';
import { buildLibraryTree, type ListNode, pileId } from './display-tree.ts';
import { canDropOn, splitDrop } from './drop-rules.ts';
import { type LibraryViewOptions, projectLibraryView } from './library-view.ts';
import { sortLibraryTree } from './sort-tree.ts';

/**
 * The first three are shorthands that video() works into the metadata and the review progress.
 * Other fields are spread last and replace the defaults: an id given here changes the record's id,
 * while path, name and metadata.id still come from the first argument.
 */
type Facts = { map?: string; day?: number; isNew?: boolean } & Partial<LibraryVideo>;

/** Played on a day of January, kept unless told otherwise. */
const video = (id: string, { map = 'de_nuke', day = 1, isNew = false, ...more }: Facts = {}) =>
  ({
    id,
    path: `/library/${id}.mkv`,
    name: `${id}.mkv`,
    created: 0,
    metadata: { id, mapName: map, ctScore: 13, tScore: 9, timestamp: Date.UTC(2026, 0, day, 12) },
    reviewProgress: isNew ? undefined : { bucket: 'keep' },
    ...more,
  }) as LibraryVideo;

/**
 * An empty parent means the top of the tree.
 */
const folder = (id: string, parent = '') => folderNode(id, parent, id);
const filed = (id: string, parent: string, text = id) => matchNode(`/library/${id}.mkv`, id, parent, text);

/** Every row with what it lies in, in order: `x x/a b`. */
const shape = (nodes: readonly { id: string; parent: string }[]) =>
  nodes.map(({ id, parent }) => (parent ? `${parent}/${id}` : id)).join(' ');

test('without a stored tree every match lies at the top under its map', () => {
  const tree = buildLibraryTree([], [video('a'), video('b', { map: '' })]);
  // The first text comes from de_nuke. The second match has an empty map, so b is expected
  // instead.
  expect(tree.map(({ text }) => text)).toEqual(['Nuke', 'b']);
});

// Null stands for a list of videos that hasn't arrived, an empty array for one that is known to be
// empty. In the last case c carries the id of a, so its row has to use the path to keep row ids
// unique.
test.each<{ name: string; stored: VideoTreeNode[]; videos: LibraryVideo[] | null; want: string }>([
  {
    name: 'a filed match whose file is missing isn’t shown',
    stored: [folder('x'), filed('gone', 'x'), filed('a', 'x')],
    videos: [video('a')],
    want: 'x x/a',
  },
  {
    name: 'it is shown while nobody knows yet',
    stored: [folder('x'), filed('gone', 'x')],
    videos: null,
    want: 'x x/gone',
  },
  { name: 'what lies in a lost folder isn’t shown', stored: [filed('a', 'lost')], videos: [video('a')], want: '' },
  {
    name: 'a match without an id and the copy of another go by their paths',
    stored: [],
    videos: [video('a'), video('b', { id: '' }), video('c', { id: 'a' })],
    want: 'a /library/b.mkv /library/c.mkv',
  },
])('$name', ({ stored, videos, want }) => expect(shape(buildLibraryTree(stored, videos))).toBe(want));

test('a name of the user’s own is shown, one that a rule has given is not', () => {
  // The second text has the form of a generated name. Its date is 5 January while the record says
  // 1 January, so it has to be recognised without matching the record's date.
  const stored = [filed('a', '', 'The comeback'), filed('b', '', 'de_nuke (13-9) - Jan 5, 18:00')];
  const tree = buildLibraryTree(stored, [video('a'), video('b')]);
  expect(tree.map(({ text }) => text)).toEqual(['The comeback', 'Nuke']);
});

/** x with an old and a new match, y without any, and two matches at the top. */
const stored = [folder('y'), folder('x'), filed('old', 'x', 'B'), filed('young', 'x', 'A')];
/**
 * By newest, x counts as day 9 and stands before y, which has no time; c (20) and d (2) follow
 * because they are matches. By oldest, x counts as day 1 and d comes before c. By name, c and d
 * are both called Nuke, so the tie leaves them in their given order.
 */
const videos = [video('c', { day: 20 }), video('d', { day: 2 }), video('old', { day: 1 }), video('young', { day: 9 })];
test.each([
  { mode: 'manual', want: 'y x x/old x/young c d' },
  { mode: 'newest', want: 'x x/young x/old y c d' },
  { mode: 'oldest', want: 'x x/old x/young y d c' },
  { mode: 'name', want: 'x x/young x/old y c d' },
] as const)('sorted by $mode, folders stay before matches', ({ mode, want }) => {
  expect(shape(sortLibraryTree(buildLibraryTree(stored, videos), mode))).toBe(want);
});

/**
 * Here y lies in x, late is filed nowhere, and waits is new although it is filed in z. By newest,
 * z stands before x because even mirage alone (day 4) is newer than nuke (day 3).
 */
const library = buildLibraryTree(
  [folder('x'), folder('y', 'x'), folder('z'), filed('nuke', 'y'), filed('mirage', 'z'), filed('waits', 'z')],
  [
    video('nuke', { day: 3 }),
    video('mirage', { map: 'de_mirage', day: 4 }),
    video('late', { map: 'de_dust2', isNew: true, day: 9 }),
    video('waits', { isNew: true, day: 8 }),
  ],
);
const view = (options: Partial<LibraryViewOptions>, nodes = library) =>
  projectLibraryView(nodes, { query: '', filter: 'all', sortMode: 'newest', ...options });
/**
 * Without the two new matches the pile has nothing to hold, which the cases about an empty pile
 * need.
 */
const kept = library.filter(({ id }) => id !== 'late' && id !== 'waits');

// A search for nuke also finds waits, which was played on the default map. The word jan is found
// inside january, as words may match anywhere in the text.
test.each<{ name: string; options: Partial<LibraryViewOptions>; nodes?: typeof library; want: string }>([
  {
    name: 'new matches lie in the pile, the newest first, wherever they are filed',
    options: {},
    want: '__new__ __new__/late __new__/waits z z/mirage x x/y y/nuke',
  },
  {
    name: 'a search leaves the folders on the way',
    options: { query: ' NUKE ' },
    want: '__new__ __new__/waits x x/y y/nuke',
  },
  { name: 'it hides a pile without findings', options: { query: 'mirage 13-9' }, want: 'z z/mirage' },
  { name: 'it knows dates', options: { query: '4 jan mirage' }, want: 'z z/mirage' },
  { name: 'unfiled matches alone', options: { filter: 'unfiled' }, want: '__new__ __new__/late __new__/waits' },
  {
    name: 'a landed import comes first',
    options: { pinned: ['/library/waits.mkv'] },
    want: '__new__ __new__/waits __new__/late z z/mirage x x/y y/nuke',
  },
  { name: 'an empty pile is left out', options: {}, nodes: kept, want: 'z z/mirage x x/y y/nuke' },
  { name: 'it stays for imports', options: { pending: 1 }, nodes: kept, want: '__new__ z z/mirage x x/y y/nuke' },
  { name: 'but not in a search', options: { pending: 1, query: 'nuke' }, nodes: kept, want: 'x x/y y/nuke' },
])('$name', ({ options, nodes, want }) => expect(shape(view(options, nodes).nodes)).toBe(want));

test('counts what lies in a folder and below it, and all new matches', () => {
  // The search hides late, a match on de_dust2, yet newTotal stays 2. The one finding outside the
  // pile is nuke, counted once for y and once more for x above it; z has no finding and gets no
  // entry.
  const { folderCounts, newTotal, libraryHeadId } = view({ query: 'nuke' });
  expect({ ...Object.fromEntries(folderCounts), newTotal, libraryHeadId }).toEqual({
    x: 1,
    y: 1,
    newTotal: 2,
    libraryHeadId: 'x',
  });
});

// Dropping x on y would put a folder inside its own child, and nuke is a match, which can't hold
// others. Of the rows tried on the pile, just mirage may go there: late is new already and z is a
// folder.
test.each([
  { id: pileId, target: '', allowed: false },
  { id: 'mirage', target: pileId, allowed: true },
  { id: 'late', target: pileId, allowed: false },
  { id: 'z', target: pileId, allowed: false },
  { id: 'late', target: 'x', allowed: true },
  { id: 'x', target: 'y', allowed: false },
  { id: 'y', target: 'z', allowed: true },
  { id: 'mirage', target: 'nuke', allowed: false },
])('$id may be dropped on "$target": $allowed', ({ id, target, allowed }) => {
  const { nodes } = view({});
  expect(
    canDropOn(
      nodes.find((node) => node.id === id)!,
      target,
      nodes,
    ),
  ).toBe(allowed);
});

test('a dragged selection is kept, moved and sent back, each match as it needs', () => {
  const { nodes } = view({});
  // Rows are taken in the order of the view, so late and waits from the pile come before mirage.
  // The expected lists rely on that order.
  const selection = nodes.filter(({ id }) => ['late', 'waits', 'mirage'].includes(id));
  const ids = (drop: Record<string, ListNode[]>) =>
    Object.fromEntries(Object.entries(drop).map(([key, list]) => [key, list.map(({ id }) => id)]));
  // Filing a new match also keeps it, while a match that was kept before just moves.
  expect(ids(splitDrop(selection, 'x'))).toEqual({ keeps: ['late', 'waits'], moves: ['mirage'], returns: [] });
  // The two new matches lie in the pile already, so they appear in none of the lists.
  expect(ids(splitDrop(selection, pileId))).toEqual({ keeps: [], moves: [], returns: ['mirage'] });
});

test('a coaching session leaves the matches of its link and their folders', () => {
  // The folder of a link is known by its id, which ends in the link's id, 7 here.
  const link = 'folder-coaching-link-7';
  const nodes = buildLibraryTree(
    [
      folder('Coaching'),
      folder(link, 'Coaching'),
      folder('x'),
      filed('sent', link),
      filed('own', 'x'),
      filed('other', 'x'),
    ],
    [
      video('sent', { coachStudent: { linkId: '7' } }),
      video('own', { coaching: { role: 'coach', linkId: '8', transferId: 't' } }),
      video('other', { coaching: { role: 'student', linkId: '7', transferId: 'u' } }),
    ],
  );
  const scope = coachingLinkScope(nodes, '7');
  // The match called other has link 7 too, but in the role of a student, so it stays out.
  expect([...scope.enabledVideoPaths]).toEqual(['/library/sent.mkv']);
  // Sorted, because the order in which folders are opened doesn't matter here.
  expect(scope.autoOpenFolderIds.toSorted()).toEqual(['Coaching', link]);
  // The match called own belongs to link 8 and is let in by its transfer id alone.
  expect(coachingLinkScope(nodes, '7', 't').enabledVideoPaths.has('/library/own.mkv')).toBe(true);
});

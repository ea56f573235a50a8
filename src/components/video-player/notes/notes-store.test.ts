/*
 * Runs the store against a made-up disk and checks what a note goes through: listed, sent, stored,
 * failed, tried again, or handed to the next window. `setUp` records all that leaves the store, so
 * tests can compare rows, sent notes, events and kept notes. The last test covers the tag rules of
 * old and current notes.
 */
import { expect, test, vi } from 'vitest';
import type { ListedNote, NoteSnapshot } from '../../../shared/records/note.ts';
import { tagKeysOf } from './note-tags.ts';
import { type NotePicture, NotesStore, type UnsavedNote } from './notes-store.ts';

const videoSrc = 'file:///match.mkv';
const snapshot: NoteSnapshot = { v: 1, kind: 'frame', map: 'de_nuke', round: 1, tick: 640 };
const image = new Uint8Array([1]);
const thumb = new Uint8Array([2]);
const drawing = [{ color: '#ffffff', points: [0, 0, 1, 1] }];

/**
 * `left` is what an earlier window kept. `disk` is one live array that `save` fills and `refresh`
 * returns, so a test can change what is stored by changing it.
 */
function setUp(left: UnsavedNote[] = []) {
  const sent: Record<string, unknown>[] = [];
  const disk: ListedNote[] = [];
  const seen = {
    isWritable: true,
    lists: [] as string[][],
    events: [] as unknown[],
    unsaved: [] as readonly UnsavedNote[],
  };
  const store = new NotesStore({
    async save(note) {
      sent.push(note);
      if (!seen.isWritable) return { success: false, error: 'read-only' };
      // Lets a turn pass before the note is on disk, as real storage would.
      await Promise.resolve();
      const createdAt = 1000 + disk.length;
      // The stored id differs from the one that was sent, so a row that keeps its id can't have
      // taken it from the disk.
      disk.push({ ...(note as ListedNote), id: `stored-${createdAt}`, createdAt });
      return { success: true, createdAt };
    },
    refresh: async () => disk,
    capture: (_event, properties) => seen.events.push(properties),
    now: () => 5,
    addressOf: (picture) => `blob:${picture[0]}`,
    forget() {},
    recallUnsaved: () => left,
    keepUnsaved: (notes) => (seen.unsaved = notes),
  });
  // Notes the row ids at each change of the store, to catch a row that flickers or changes its id
  // on the way.
  store.subscribe(() => seen.lists.push(store.rowsOf(videoSrc, disk).map(({ id }) => id)));
  return { store, sent, disk, seen, rows: () => store.rowsOf(videoSrc, disk) };
}

test('a new note is one row from the first moment on, under one id', async () => {
  const { store, sent, seen, rows } = setUp();
  const added = store.add({ id: 'asked', videoSrc, timestamp: 20, content: ' text #tag ', snapshot, image, thumb });
  // Read before anything is awaited: the row is there already, with trimmed text, the time it was
  // asked for (5) and the thumbnail as preview rather than the full picture.
  expect(rows()).toMatchObject([
    { content: 'text #tag', createdAt: 5, preview: 'blob:2', pending: { status: 'saving' } },
  ]);
  expect(await added).toBe(true);
  expect(sent).toMatchObject([{ id: 'asked' }]);
  // Waiting, saving, saved and read back from disk all gave the same list of ids.
  expect(new Set(seen.lists.map(String)).size).toBe(1);
  expect(rows()).toMatchObject([{ persistedId: 'stored-1000', createdAt: 1000, preview: 'blob:2' }]);
  expect(rows()[0]).not.toHaveProperty('pending');
  expect(seen.events).toEqual([{ has_tags: true, snapshot: 'frame', snapshot_image: true, has_text: true }]);
});

test('a note that cannot be stored stays, and is stored when asked again', async () => {
  const { store, seen, rows, disk } = setUp();
  seen.isWritable = false;
  expect(await store.add({ videoSrc, timestamp: 20, content: 'text' })).toBe(false);
  const [failed] = rows();
  expect(failed?.pending).toEqual({ status: 'failed', error: 'read-only' });
  expect(seen.unsaved).toMatchObject([{ content: 'text' }]);
  seen.isWritable = true;
  expect(await store.retry(failed!.id)).toBe(true);
  // The retry reuses the row instead of adding a second one.
  expect(rows().map(({ id }) => id)).toEqual([failed!.id]);
  expect(seen.unsaved).toEqual([]);

  // Deleted on disk, it must not come back as the row that it once was.
  disk.length = 0;
  expect(rows()).toEqual([]);
  // Compared by reference: videos without notes share one empty array.
  expect(rows()).toBe(store.rowsOf('file:///other.mkv'));
});

test('what a window could not store is stored by the next one that opens the match', async () => {
  const before = setUp();
  before.seen.isWritable = false;
  const other = 'file:///other.mkv';
  await before.store.add({ videoSrc, timestamp: 1, content: 'first', snapshot, image, drawing });
  await before.store.add({ videoSrc: other, timestamp: 2, content: 'elsewhere' });
  // It is kept before anybody knows whether it can be stored.
  void before.store.add({ videoSrc, timestamp: 3, content: 'second', later: new Promise(() => {}) });
  // A copy, as the next window would get it, cut off from later changes in the first store.
  const left = structuredClone([...before.seen.unsaved]);

  const { store, seen, disk } = setUp(left);
  store.recall(videoSrc);
  // `recall` returns nothing to await, so the test polls the disk.
  await vi.waitFor(() => expect(disk).toHaveLength(2));
  expect(disk).toMatchObject([{ content: 'first', drawing, timestamp: 1 }, { content: 'second' }]);
  // The note of the other video stays kept until its own match is opened.
  expect(seen.unsaved).toMatchObject([{ content: 'elsewhere' }]);
  store.recall(videoSrc);
  expect(disk).toHaveLength(2);
});

/**
 * Settles at once; null stands for a picture that couldn't be made.
 */
const later = (picture: NotePicture | null) => Promise.resolve(picture);
// `sent` lists the optional fields that reach `save`, sorted by name. Without a snapshot, picture
// and drawing are both dropped; a thumbnail without its image and an empty drawing are dropped
// too.
test.each([
  { name: 'without a moment only words are sent', note: { image, thumb, drawing }, sent: [] },
  { name: 'a thumbnail needs its picture', note: { snapshot, thumb, drawing: [] }, sent: ['snapshot'] },
  {
    name: 'a picture that comes later is waited for',
    note: { later: later({ snapshot, image, thumb, drawing }) },
    sent: ['drawing', 'image', 'snapshot', 'thumb'],
  },
  {
    name: 'a drawing outlives the picture that failed',
    note: { snapshot, drawing, later: later(null) },
    sent: ['drawing', 'snapshot'],
  },
])('$name', async ({ note, sent }) => {
  const notes = setUp();
  await notes.store.add({ videoSrc, timestamp: 1, content: '', ...note });
  // Takes out the fields that each note carries, which leaves the optional ones.
  const { id: _id, videoSrc: _src, timestamp: _at, content: _content, ...extras } = notes.sent[0]!;
  expect(Object.keys(extras).toSorted()).toEqual(sent);
});

// Now a tag can't start inside a word and keeps its full stop, so `#Reload.` and `#reload` give
// two keys. A note without a version counts as 1: there `wait#once` holds a tag, and the full stop
// ends one.
test.each([
  { content: 'wait#not, #Reload. #reload', v: 2, tags: ['reload.', 'reload'] },
  { content: 'wait#once, #Reload. #größe', v: undefined, tags: ['once', 'reload', 'größe'] },
])('tags of version $v', ({ tags, ...note }) => {
  expect(tagKeysOf(note)).toEqual(tags);
});

/*
 * Checks the composer against a fake page and a clock that the tests move by hand. Opening a note
 * may wait for a picture, so the tests let pending promises settle before they look at the result.
 * The drafts are followed from both sides: what the composer lists, and what it hands to its keep
 * callback.
 */
import { expect, test, vi } from 'vitest';
import type { NoteSnapshot } from '../../../shared/records/note.ts';
import { Composer, type Taking } from './composer.ts';
import type { NoteRow } from './note-rows.ts';
import type { KeptDraft } from './unfinished.ts';

const stroke = { color: '#ffffff', points: [0, 0] };
const snapshot: NoteSnapshot = { v: 1, kind: 'frame', map: 'de_nuke', round: 1, tick: 1 };
const picture = { snapshot, image: null, thumb: null, drawing: [stroke] };
const time = { startMs: 0, endMs: 0 };
/**
 * A timer fires after the promise callbacks already queued, so an opening whose picture is ready
 * at once has finished by then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

/**
 * Drafts are shared by all composers of the same video source; a new number for each set-up keeps
 * the tests apart.
 */
let videos = 0;
function setUp() {
  let seconds = 20;
  const asked: number[] = [];
  const onPage = [stroke];
  const keep = vi.fn<(unfinished: readonly KeptDraft[]) => void>();
  const composer = new Composer({ videoSrc: `file:///${++videos}.mkv`, now: () => seconds, keep });
  const pause = vi.fn();
  const takePicture = (at: number): Taking => {
    asked.push(at);
    // Hands out the array itself, so a stroke pushed later counts as drawn on the page.
    return { taken: Promise.resolve(), picture: Promise.resolve(picture), drawn: () => onPage };
  };
  composer.setPage({ takePicture, pause });
  const kept = () => keep.mock.lastCall?.[0].map(({ text }) => text);
  return { composer, asked, onPage, pause, kept, seek: (to: number) => (seconds = to) };
}

test('a new note takes the picture on screen, with what was drawn there', async () => {
  const { composer, asked, onPage, pause, seek } = setUp();
  seek(20.04);
  composer.openNew();
  expect(pause).toHaveBeenCalledOnce();
  expect(composer.get()).toBeUndefined();
  // The first opening is still waiting for its picture, so this one is ignored and only one
  // picture is asked for.
  composer.openNew();
  await settled();
  // The picture is asked for at a tenth of a second, 20.04 becoming 20, while the note keeps its
  // exact time.
  expect(asked).toEqual([20]);
  expect(composer.get()).toMatchObject({ at: 20.04, picture: { status: 'ready' }, touched: false });
  expect(composer.getDrawing()).toEqual([stroke]);
  onPage.push(stroke);
  composer.adopt();
  expect(composer.getDrawing()).toEqual([stroke, stroke]);
  // Clearing counts as drawing: the note is now touched, and adopting no longer brings the page's
  // strokes back.
  composer.pen.clear();
  composer.adopt();
  expect(composer.getDrawing()).toEqual([]);
});

test('another moment than the one on screen has no picture', async () => {
  const { composer, asked } = setUp();
  // The clock stands at 20, and 40 seconds is far beyond the 0.3 within which the screen counts as
  // showing the moment.
  composer.openNew({ at: 60 });
  await settled();
  expect([asked.length, composer.get()?.picture.status]).toEqual([0, 'none']);
});

test('what is not saved stays as a draft, and comes back at its moment', async () => {
  const { composer, seek } = setUp();
  composer.openNew();
  await settled();
  composer.write('half a thought');
  composer.pen.book.commit([stroke], 'picture', time);
  composer.close();
  expect(composer.getDrafts()).toMatchObject([{ at: 20, text: 'half a thought' }]);

  seek(90);
  composer.openNew({ at: 90 });
  await settled();
  expect(composer.get()?.text).toBe('');
  // An empty note leaves the draft alone.
  composer.close();
  // With no moment given, the latest draft comes back however far the video has moved on, here
  // from 90 to 20.
  composer.openNew();
  await settled();
  expect(composer.get()).toMatchObject({ at: 20, text: 'half a thought', picture: { status: 'ready' } });
  // One stroke came with the picture, the other was committed by hand.
  expect(composer.getDrawing()).toHaveLength(2);
  composer.finish(composer.get()!);
  expect(composer.getDrafts()).toEqual([]);
});

test('another note, or the change of one, takes no draft away', async () => {
  const { composer, kept } = setUp();
  const note = { timestamp: 3, createdAt: 1, content: 'stored', drawing: [stroke] } as NoteRow;
  composer.openNew({ at: 20 });
  await settled();
  composer.write('first');
  // Editing closes the open note first, which turns it into a draft.
  composer.edit(note);
  expect(composer.getDrawing()).toEqual([stroke]);
  composer.close();
  expect(composer.getDrafts()).toMatchObject([{ text: 'first' }]);

  composer.edit(note);
  composer.write('changed');
  // A new note may replace the change of a stored one, though not another new note.
  composer.openNew({ at: 60 });
  await settled();
  composer.write('second');
  const texts = ['first', 'changed', 'second'];
  expect(kept()).toEqual(texts);
  composer.close();
  expect(composer.getDrafts().map(({ text }) => text)).toEqual(texts);

  composer.edit(note);
  const change = composer.get()!;
  expect(change.text).toBe('changed');
  // It takes its time, and the user goes on.
  composer.close();
  composer.openNew({ at: 90 });
  await settled();
  composer.write('third');
  // The open note is a different one, so only the finished change leaves the drafts.
  composer.finish(change);
  expect(composer.get()?.text).toBe('third');
  composer.close();
  expect(kept()).toEqual(['first', 'second', 'third']);
});

test('the change of a note that is deleted goes with it, also while it is written', () => {
  const { composer, kept } = setUp();
  const note = { timestamp: 7, createdAt: 2, content: 'stored' } as NoteRow;
  composer.edit(note);
  composer.write('changed');
  // A moment and a note are enough to find the change, even while it is the one open.
  composer.discard({ at: 7, note });
  expect([composer.get(), kept()]).toEqual([undefined, []]);
});

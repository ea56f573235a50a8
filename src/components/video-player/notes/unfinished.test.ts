/*
 * Checks how texts and notes behave while they wait to be stored: one send at a time, one id for
 * the same words, removal along with their note, and an upper limit on how many are kept. The
 * texts live in module state that the tests share, so they are dropped before each one. The calls
 * to the app are mocked, while `noteChanges` and the stores run their own code.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { noteChanges } from './note-changes.ts';
import type { NoteRow } from './note-rows.ts';
import type { UnsavedNote } from './notes-store.ts';
import { replyDraftOf, unsavedNotes, unsentTexts } from './unfinished.ts';

// Loading unfinished.ts already adds a `pagehide` listener, and imports run before the body of
// this module. The stub therefore has to be hoisted above them.
vi.hoisted(() => vi.stubGlobal('addEventListener', () => {}));
const { done } = vi.hoisted(() => ({ done: { mutate: async () => ({ success: true }) } }));
vi.mock('../../usage/usage.ts', () => ({ usage: { capture() {} } }));
vi.mock('../../app/rpc/procedures.ts', () => ({
  client: { app: { remember: done }, notes: { delete: done, deleteReply: done } },
  procedures: { notes: { getOnce: { queryOptions: () => ({}) } } },
  queryClient: { invalidateQueries: async () => {}, getQueryData: () => [] },
}));

const note = { videoSrc: 'file:///match.mkv', createdAt: 1 } as NoteRow;
const field = replyDraftOf(note);
beforeEach(() => unsentTexts.drop(''));

test('a reply whose field comes back while it is sent is sent once', async () => {
  unsentTexts.set(field, 'Will do');
  const answer = Promise.withResolvers<boolean>();
  const store = vi.fn(() => answer.promise);
  const answers = [unsentTexts.send(field, store), unsentTexts.send(field, store)];
  // The first send is still open, so the second one got its promise, and the words stay until they
  // are stored.
  expect([unsentTexts.onItsWay(field), unsentTexts.get(field)]).toEqual([expect.any(Promise), 'Will do']);
  answer.resolve(true);
  expect(await Promise.all(answers)).toEqual([true, true]);
  expect(store).toHaveBeenCalledOnce();
  expect([unsentTexts.onItsWay(field), unsentTexts.get(field)]).toEqual([undefined, '']);
});

test('the same words have the same id until they are stored', async () => {
  const ids: string[] = [];
  const send = (isStored: boolean) => unsentTexts.send(field, async (id) => (ids.push(id), isStored));
  unsentTexts.set(field, 'Yes');
  await send(false);
  await send(true);
  unsentTexts.set(field, 'Yes');
  await send(false);
  unsentTexts.set(field, 'Yes, always');
  await send(true);
  // Each id becomes the place where it first appeared. The failed send kept its id, hence 0 and 0.
  // A stored text is cleared, so the same words start anew at 2, and other words get another id at
  // 3.
  expect(ids.map((id) => ids.indexOf(id))).toEqual([0, 0, 2, 3]);
});

test('what was begun under a note or a reply goes with it, and nothing else', async () => {
  const replies = ['first', 'second'].map((id) => replyDraftOf(note, id));
  // The bar after the time keeps the two notes apart: `|1|` is no beginning of `|12|`.
  const begun = [replyDraftOf({ ...note, createdAt: 12 }), field, ...replies];
  for (const draft of begun) unsentTexts.set(draft, draft);
  const left = () => begun.map(unsentTexts.get).filter(Boolean);
  const changes = noteChanges(
    () => {},
    () => {},
  );
  await changes.deleteReply(note, 'first');
  expect(left()).toEqual([begun[0], field, replies[1]]);
  await changes.delete(note);
  expect(left()).toEqual([begun[0]]);
});

test('of many unsaved notes the latest wait for their matches', () => {
  unsavedNotes.set(Array.from({ length: 300 }, (_, askedAt) => ({ askedAt }) as UnsavedNote));
  expect(unsavedNotes.get().map(({ askedAt }) => askedAt)).toEqual(Array.from({ length: 200 }, (_, i) => 100 + i));
});

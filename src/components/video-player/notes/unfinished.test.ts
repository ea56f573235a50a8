import { beforeEach, expect, test, vi } from 'vitest';
import type { UnsavedNote } from './notes-store.ts';
import { replyDraftOf, unsavedNotes, unsentTexts } from './unfinished.ts';

vi.hoisted(() => vi.stubGlobal('addEventListener', () => {}));
vi.mock('../../app/rpc/procedures.ts', () => ({ client: { app: { remember: { mutate: async () => {} } } } }));

const note = { videoSrc: 'file:///match.mkv', createdAt: 1 };
const field = replyDraftOf(note);
beforeEach(() => unsentTexts.drop(''));

test('a reply whose field comes back while it is sent is sent once', async () => {
  unsentTexts.set(field, 'Will do');
  const answer = Promise.withResolvers<boolean>();
  const store = vi.fn(() => answer.promise);
  const answers = [unsentTexts.send(field, store), unsentTexts.send(field, store)];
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
  expect(ids.map((id) => ids.indexOf(id))).toEqual([0, 0, 2, 3]);
});

test('what was begun under a note goes with it, and nothing else', () => {
  const other = replyDraftOf({ ...note, createdAt: 12 });
  for (const draft of [field, replyDraftOf(note, 'reply'), other]) unsentTexts.set(draft, 'begun');
  unsentTexts.drop(field);
  expect([field, replyDraftOf(note, 'reply'), other].map(unsentTexts.get)).toEqual(['', '', 'begun']);
});

test('of many unsaved notes the latest wait for their matches', () => {
  unsavedNotes.set(Array.from({ length: 300 }, (_, askedAt) => ({ askedAt }) as UnsavedNote));
  expect(unsavedNotes.get().map(({ askedAt }) => askedAt)).toEqual(Array.from({ length: 200 }, (_, i) => 100 + i));
});

import type { NoteSnapshot, PenStroke } from '../../../shared/records/note.ts';
import { remembered } from '../../app/window-memory.ts';
import type { NoteRow } from './note-rows.ts';
import type { UnsavedNote } from './notes-store.ts';

/** An unfinished note for when the app is opened again. Its picture is too large to keep. */
export type KeptDraft = {
  at: number;
  text: string;
  prompt?: string;
  /** The note that is being changed. */
  note?: NoteRow;
  snapshot?: NoteSnapshot | null;
  drawing: readonly PenStroke[];
};

/** Not with every letter. */
const soonMs = 400;

/** Remembers what is typed soon, and at once when the page goes away. */
function rememberedSoon<Value>(name: `tolvanex.${string}.v${number}`, initial: Value) {
  const kept = remembered(name, initial);
  let waiting: { value: Value; timer: ReturnType<typeof setTimeout> } | undefined;
  const keep = () => {
    if (!waiting) return;
    clearTimeout(waiting.timer);
    kept.set(waiting.value);
    waiting = undefined;
  };
  addEventListener('pagehide', keep);
  return {
    get: () => waiting?.value ?? kept.get(),
    set(value: Value) {
      waiting = { value, timer: waiting?.timer ?? setTimeout(keep, soonMs) };
    },
  };
}

const mostVideos = 200;
const drafts = rememberedSoon<Record<string, readonly KeptDraft[]>>('tolvanex.note-drafts.v2', {});

/** What isn't finished of each video's notes, by its `videoSrc`. */
export const keptDrafts = {
  get: (videoSrc: string) => drafts.get()[videoSrc] ?? [],
  set(videoSrc: string, unfinished: readonly KeptDraft[]) {
    const { [videoSrc]: before, ...others } = drafts.get();
    if (!before && unfinished.length === 0) return;
    const recent = Object.fromEntries(Object.entries(others).slice(1 - mostVideos));
    drafts.set(unfinished.length > 0 ? { ...recent, [videoSrc]: unfinished } : recent);
  },
};

const texts = rememberedSoon<Record<string, string>>('tolvanex.unsent-texts.v1', {});

/** Replies and comments that were begun. Their fields come and go with a list that scrolls and a map that moves. */
export const unsentTexts = {
  get: (field: string) => texts.get()[field] ?? '',
  set(field: string, text: string) {
    const { [field]: before = '', ...others } = texts.get();
    if (text !== before) texts.set(text.trim() ? { ...others, [field]: text } : others);
  },
};

/** Notes that the user has finished, but no match's file has yet. */
export const unsavedNotes = remembered<readonly UnsavedNote[]>('tolvanex.unsaved-notes.v1', []);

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

/** What belongs to a deleted match waits, since the match may come back; but not for ever. */
const mostKept = 200;

/** With a new value as the latest, or without any. */
function changed<Value>(kept: Record<string, Value>, key: string, value: Value | undefined): Record<string, Value> {
  const { [key]: _former, ...others } = kept;
  if (value === undefined) return others;
  return { ...Object.fromEntries(Object.entries(others).slice(1 - mostKept)), [key]: value };
}

const drafts = rememberedSoon<Record<string, readonly KeptDraft[]>>('tolvanex.note-drafts.v2', {});

/** What isn't finished of each video's notes, by its `videoSrc`. */
export const keptDrafts = {
  get: (videoSrc: string) => drafts.get()[videoSrc] ?? [],
  set(videoSrc: string, unfinished: readonly KeptDraft[]) {
    const kept = drafts.get();
    if (kept[videoSrc] || unfinished.length > 0)
      drafts.set(changed(kept, videoSrc, unfinished.length > 0 ? unfinished : undefined));
  },
};

/** The id stays as long as the words: sent again, since no answer came, they are stored once. */
type UnsentText = { text: string; id: string };

const texts = rememberedSoon<Record<string, UnsentText>>('tolvanex.unsent-texts.v2', {});
const onTheirWay = new Map<string, Promise<boolean>>();

function setText(field: string, text: string) {
  const kept = texts.get();
  if (text !== (kept[field]?.text ?? ''))
    texts.set(changed(kept, field, text.trim() ? { text, id: crypto.randomUUID() } : undefined));
}

async function sendText(field: string, store: (id: string) => Promise<boolean>) {
  try {
    const isStored = await store(texts.get()[field]?.id ?? crypto.randomUUID());
    if (isStored) setText(field, '');
    return isStored;
  } finally {
    onTheirWay.delete(field);
  }
}

/** Where the text of a reply waits until it is sent. */
export const replyDraftOf = ({ videoSrc, createdAt }: Pick<NoteRow, 'videoSrc' | 'createdAt'>, replyId = '') =>
  `${videoSrc}|${createdAt}|${replyId}`;

/** Replies and comments that were begun. Their fields come and go with a list that scrolls and a map that moves. */
export const unsentTexts = {
  get: (field: string) => texts.get()[field]?.text ?? '',
  set: setText,
  onItsWay: (field: string) => onTheirWay.get(field),
  /** A field that comes back while its text is being sent gets the same answer. */
  send(field: string, store: (id: string) => Promise<boolean>): Promise<boolean> {
    const sent = onTheirWay.get(field) ?? sendText(field, store);
    onTheirWay.set(field, sent);
    return sent;
  },
  /** With a note go the reply to it and the changes of its replies. */
  drop(draft: string) {
    const others = Object.entries(texts.get()).filter(([field]) => !field.startsWith(draft));
    texts.set(Object.fromEntries(others));
  },
};

/** Notes that the user has finished, but no match's file has yet. */
const unsaved = remembered<readonly UnsavedNote[]>('tolvanex.unsaved-notes.v1', []);
export const unsavedNotes = {
  get: unsaved.get,
  set: (notes: readonly UnsavedNote[]) => unsaved.set(notes.slice(-mostKept)),
};

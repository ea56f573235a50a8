import type { NoteSnapshot, PenStroke } from '../../../shared/records/note.ts';
import { remembered } from '../../app/window-memory.ts';

/** An unfinished note for when the app is opened again. Its picture is too large to keep. */
export type KeptDraft = {
  at: number;
  text: string;
  prompt?: string;
  snapshot?: NoteSnapshot | null;
  drawing: readonly PenStroke[];
};

const mostKept = 50;
/** Not with every letter. */
const quietMs = 400;
const kept = remembered<Record<string, KeptDraft>>('tolvanex.note-drafts.v1', {});
const timers = new Map<string, ReturnType<typeof setTimeout>>();

/** Videos with a note that couldn't be stored. It is kept until another draft takes its place. */
const failed = new Set<string>();

function set(videoSrc: string, draft: KeptDraft | undefined) {
  clearTimeout(timers.get(videoSrc));
  const { [videoSrc]: before, ...others } = kept.get();
  if (!before && !draft) return;
  const recent = Object.fromEntries(Object.entries(others).slice(1 - mostKept));
  kept.set(draft ? { ...recent, [videoSrc]: draft } : recent);
}

/** One for each video, by its `videoSrc`. */
export const keptDrafts = {
  get: (videoSrc: string): KeptDraft | undefined => kept.get()[videoSrc],

  /** What is being written, or nothing any more. */
  follow(videoSrc: string, draft: KeptDraft | undefined) {
    clearTimeout(timers.get(videoSrc));
    const keep = () => (draft || !failed.has(videoSrc)) && set(videoSrc, draft);
    timers.set(videoSrc, setTimeout(keep, quietMs));
  },

  keepFailed(videoSrc: string, draft: KeptDraft) {
    failed.add(videoSrc);
    set(videoSrc, draft);
  },

  /** It is stored after all, or isn't wanted any more. */
  dropFailed(videoSrc: string, at: number) {
    if (failed.delete(videoSrc) && kept.get()[videoSrc]?.at === at) set(videoSrc, undefined);
  },
};

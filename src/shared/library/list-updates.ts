import type { LibraryNotes } from '../records/library.ts';

/** What a list subscription sends: first the whole list, then only what differs from what it sent before. */
export type ListUpdate<Entry> = readonly Entry[] | ListChanges<Entry>;

export type ListChanges<Entry> = {
  /** New ones too. */
  changed: Entry[];
  /** Keys. */
  removed: string[];
};

/** Names an entry, and tells the order of the list. */
export type ListRules<Entry> = { keyOf(entry: Entry): string; compare(a: Entry, b: Entry): number };

/** Of matches and clips. */
export const newestFirst: ListRules<{ path: string; created: number }> = {
  keyOf: ({ path }) => path,
  compare: (a, b) => b.created - a.created || (a.path < b.path ? -1 : 1),
};

/** Of the matches' notes. */
export const latestMatchFirst: ListRules<Pick<LibraryNotes, 'videoPath' | 'metadata'>> = {
  keyOf: ({ videoPath }) => videoPath,
  compare: (a, b) =>
    (b.metadata?.timestamp ?? 0) - (a.metadata?.timestamp ?? 0) || (a.videoPath < b.videoPath ? -1 : 1),
};

/** Undefined when nothing differs. Unchanged entries have to be the same objects. */
export function changesBetween<Entry>(
  before: readonly Entry[],
  after: readonly Entry[],
  { keyOf }: ListRules<NoInfer<Entry>>,
): ListChanges<Entry> | undefined {
  const known = new Set(before);
  const changed = after.filter((entry) => !known.has(entry));
  const left = new Set(after.map(keyOf));
  const removed = before.map(keyOf).filter((key) => !left.has(key));
  return changed.length + removed.length > 0 ? { changed, removed } : undefined;
}

export function applyUpdate<Entry>(
  list: readonly Entry[],
  update: ListUpdate<Entry>,
  { keyOf, compare }: ListRules<NoInfer<Entry>>,
): readonly Entry[] {
  if (!('changed' in update)) return update;
  const gone = new Set([...update.removed, ...update.changed.map(keyOf)]);
  return [...list.filter((entry) => !gone.has(keyOf(entry))), ...update.changed].toSorted(compare);
}

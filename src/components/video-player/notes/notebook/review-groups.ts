/*
 * Gathers the answers of each review session into one group that a list can show like a single
 * note. Entries without a review are dropped, the rest are grouped by review id, and each group is
 * sorted so that its first answer can lend it the match and map.
 */
import type { Note } from '../../../../shared/records/note.ts';
import type { NotebookEntry } from './notebook-entry.ts';

/** All answers of one review session. */
export type ReviewGroup = Pick<
  NotebookEntry,
  'matchKey' | 'matchLabel' | 'mapName' | 'metadata' | 'proMatch' | 'videoExists'
> & {
  kind: 'review';
  /**
   * Prefixed, unlike the key of the returned map, which is the bare review id.
   */
  id: string;
  review: NonNullable<Note['review']>;
  notes: NotebookEntry[];
  matchCount: number;
  /** Wall-clock ms of the latest answer. */
  writtenAt: number;
};

/** An answer that only tells how a prediction turned out doesn't stand for the session. */
const isOutcome = ({ content }: NotebookEntry) => /^predicted:/i.test(content.trimStart());

export function reviewGroups(entries: readonly NotebookEntry[]): Map<string, ReviewGroup> {
  const answers = Map.groupBy(
    entries.filter(({ review }) => review),
    ({ review }) => review!.id,
  );
  return new Map(Array.from(answers, ([id, notes]) => [id, groupOf(id, notes)]));
}

function groupOf(id: string, answers: readonly NotebookEntry[]): ReviewGroup {
  // When each match got its earliest answer, outcomes included.
  const began = new Map<string, number>();
  for (const { matchKey, createdAt } of answers) {
    began.set(matchKey, Math.min(createdAt, began.get(matchKey) ?? Infinity));
  }
  // Each comparison counts only when those before it give 0.
  const notes = answers.toSorted(
    (a, b) =>
      Number(isOutcome(a)) - Number(isOutcome(b)) ||
      began.get(a.matchKey)! - began.get(b.matchKey)! ||
      a.timestamp - b.timestamp ||
      a.createdAt - b.createdAt,
  );
  // A group has at least one answer. An outcome leads only if all of them are outcomes.
  const lead = notes[0]!;
  const { matchKey, matchLabel, mapName, metadata, proMatch, videoExists } = lead;
  return {
    kind: 'review',
    id: `review:${id}`,
    review: lead.review!,
    notes,
    matchKey,
    matchLabel,
    mapName,
    metadata,
    proMatch,
    videoExists,
    matchCount: began.size,
    writtenAt: Math.max(...answers.map(({ createdAt }) => createdAt)),
  };
}

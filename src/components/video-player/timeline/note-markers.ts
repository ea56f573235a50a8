/*
 * Turns the notes of a video into markers for its bar, sorted by time. Notes outside the video are
 * dropped, and the rest get a place, a round and a short label.
 */
import type { Note } from '../../../shared/records/note.ts';
import { type RoundEntry, shownEntries } from './round-entries.ts';

export type NoteMarker = {
  /** `note:` and the note's own id. */
  id: string;
  type: 'note';
  videoTime: number;
  positionPercentage: number;
  round: number;
  label: string;
  author?: string;
};

const longestLabel = 60;

/** The first line, as far as it fits into a tooltip. */
function labelOf(content: string) {
  const line = content.trim().split('\n', 1)[0]!;
  // A line of 61 characters or more keeps at most 59 and the ellipsis. A note without text is
  // labelled as a picture.
  return line.length > longestLabel ? `${line.slice(0, longestLabel - 1).trimEnd()}…` : line || 'Picture';
}

export function noteMarkers(
  notes: readonly Note[],
  durationSeconds: number,
  entries: readonly (RoundEntry | null)[],
): NoteMarker[] {
  // Written this way round so that NaN ends here too, not only 0.
  if (!(durationSeconds > 0)) return [];
  const rounds = shownEntries(entries);
  return notes
    .filter(({ timestamp }) => Number.isFinite(timestamp) && timestamp >= 0 && timestamp <= durationSeconds)
    .map(({ id, createdAt, timestamp, content, author }) => {
      // 30 s into 1000 s is 3 %. The round is the last one begun by then, or 0 ahead of the first.
      const positionPercentage = (timestamp / durationSeconds) * 100;
      return {
        id: `note:${id ?? createdAt}`,
        type: 'note' as const,
        videoTime: timestamp,
        positionPercentage,
        round: rounds.findLast((entry) => entry.positionPercentage <= positionPercentage)?.marker.round ?? 0,
        label: labelOf(content),
        ...(author && { author }),
      };
    })
    .toSorted((a, b) => a.videoTime - b.videoTime);
}

/*
 * Flattens a note and the match it was written on into one entry that lists, scopes and search can
 * read without looking at the match again. `notebookEntry` resolves the map, the label, the tags
 * and the kind of the note, then joins every word worth finding into one lower-case text. It keeps
 * no state and leaves both inputs unchanged.
 */
import { mapDisplayName } from '../../../../shared/maps/map-names.ts';
import type { Side } from '../../../../shared/records/basics.ts';
import type { LibraryNotes } from '../../../../shared/records/library.ts';
import type { ListedNote, NoteSnapshot } from '../../../../shared/records/note.ts';
import type { TextToken } from '../../../../shared/labels/text-tokens.ts';
import { lineupInText, lineupLabel, type TextLineup } from '../lineup.ts';
import { noteTokens, tagKeysOf } from '../note-tags.ts';

/** A note of any match, as the notebook lists and searches it. */
export type NotebookEntry = ListedNote &
  Pick<LibraryNotes, 'metadata' | 'proMatch' | 'videoPath' | 'videoExists'> & {
    /** The match's id, or empty. */
    videoId: string;
    matchLabel: string;
    /** Groups the notes of one match. */
    matchKey: string;
    /**
     * The match's own map goes before the snapshot's, which also steps in when the match's name is
     * empty.
     */
    mapName: string | undefined;
    /**
     * Just the tag tokens, spelled as written; `tagKeys` has them lower-case, without `#` and each
     * once.
     */
    parsed: TextToken[];
    tagKeys: string[];
    /**
     * For a utility snapshot the thrower's side, even when that is unknown: it doesn't fall back
     * to the player's team in the round.
     */
    side: Side | undefined;
    kind: 'throw' | 'text' | 'picture' | 'pin';
    place?: string;
    lineup?: TextLineup;
    /** What a search looks through. */
    haystack: string;
  };

function snapshotCaption(snapshot: NoteSnapshot): string {
  const { kind, place } = snapshot;
  if (kind === 'utility') return [lineupLabel(snapshot.grenade), place].filter(Boolean).join(' · ');
  return kind === 'positions' ? ['2D board', place].filter(Boolean).join(' · ') : 'Picture';
}

/** As much of a text as a row of a list has room for. */
export const shortText = (text: string, longest = 100) =>
  text.length > longest ? `${text.slice(0, longest)}...` : text;

/**
 * The order decides: a pinned note with a lineup is a throw, and a pinned one with a plain picture
 * is a pin.
 */
function kindOf(note: ListedNote, lineup: TextLineup | undefined): NotebookEntry['kind'] {
  if (lineup || note.snapshot?.kind === 'utility') return 'throw';
  if (note.pin) return 'pin';
  return note.snapshot ? 'picture' : 'text';
}

export function notebookEntry(note: ListedNote, match: LibraryNotes): NotebookEntry {
  const { metadata, proMatch, videoName, videoPath, videoExists } = match;
  const { snapshot, author, replies = [], review, roundScore, content } = note;
  const mapName = metadata?.mapName || snapshot?.map;
  const parsed = noteTokens(note).filter(({ kind }) => kind === 'tag');
  const tagKeys = tagKeysOf(note);
  const lineup = lineupInText(note);
  const matchLabel = proMatch
    ? `${proMatch.teamNames[0]} vs ${proMatch.teamNames[1]}`
    : (metadata?.mapName && mapDisplayName(metadata.mapName)) || videoName;
  const place = snapshot?.place;
  // Absent parts are falsy and get filtered out below. The result is lower-case, so a search text
  // has to be lower-cased too.
  const words = [
    content,
    snapshot && snapshotCaption(snapshot),
    place,
    snapshot?.kind === 'utility' && snapshot.throwFrom,
    matchLabel,
    mapName && mapDisplayName(mapName),
    proMatch?.eventName,
    author,
    ...replies.flatMap((reply) => [reply.content, reply.author]),
    ...(review ? ['review', review.label] : []),
    ...tagKeys.map((key) => `#${key}`),
  ];
  return {
    ...note,
    metadata,
    proMatch,
    videoPath,
    videoExists,
    videoId: metadata?.id ?? '',
    matchLabel,
    matchKey: videoPath,
    mapName,
    parsed,
    tagKeys,
    side: snapshot?.kind === 'utility' ? snapshot.thrower?.side : roundScore?.playerTeam,
    kind: kindOf(note, lineup),
    ...(place && { place }),
    ...(lineup && { lineup }),
    haystack: words.filter(Boolean).join(' ').toLowerCase(),
  };
}

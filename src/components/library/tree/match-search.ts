/*
 * Decides whether a match fits a typed search. The query becomes lower-case words, and each of
 * them has to occur in the text made from the match's record or in the name shown for it. That
 * text is kept per video object, so a changed record is searched by its new facts when it arrives
 * as a new object.
 */
import type { LibraryVideo } from '../../../shared/records/library.ts';
import { matchName, matchTime } from '../match-facts.ts';

let date: Intl.DateTimeFormat | undefined;
const known = new WeakMap<LibraryVideo, string>();

function searchText(video: LibraryVideo) {
  let text = known.get(video);
  if (text === undefined) {
    const { name, metadata, demo, povPlayerName, proMatch } = video;
    const { ctScore, tScore, mapName } = metadata;
    // Written both ways round, so that 13-9 and 9-13 find the same match.
    const scores = `${ctScore}-${tScore} ${tScore}-${ctScore}`;
    date ??= new Intl.DateTimeFormat('en-GB', { weekday: 'short', day: 'numeric', month: 'long', year: 'numeric' });
    const when = date.format(matchTime(video));
    const parts = [matchName(video), mapName, name, scores, when, demo?.source, povPlayerName];
    text = [...parts, proMatch?.eventName, ...(proMatch?.teamNames ?? [])].join('\n').toLowerCase();
    known.set(video, text);
  }
  return text;
}

/** What is searched for, word by word. */
export const searchWords = (query: string) =>
  query
    .toLowerCase()
    .replaceAll('–', '-')
    .split(/\s+/)
    .filter((word) => word !== '');

/** Every word has to be somewhere: in the match's name, map, score, date, file or players. */
export function matchesSearch(video: LibraryVideo, shownName: string, words: readonly string[]) {
  const [text, name] = [searchText(video), shownName.toLowerCase()];
  return words.every((word) => text.includes(word) || name.includes(word));
}

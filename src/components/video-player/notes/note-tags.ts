import { type TextToken, textTokens } from '../../../shared/labels/text-tokens.ts';

export const currentVersion = 2;
/** Once a tag could stand inside a word, and ended with the first sign that is no letter, digit or underscore. */
const legacyTag = /#[\p{L}\p{N}_]+/gu;

function legacyTokens(text: string): TextToken[] {
  const tokens: TextToken[] = [];
  let end = 0;
  for (const { 0: tag, index } of text.matchAll(legacyTag)) {
    if (index > end) tokens.push({ text: text.slice(end, index), kind: 'text' });
    tokens.push({ text: tag, kind: 'tag' });
    end = index + tag.length;
  }
  if (end < text.length) tokens.push({ text: text.slice(end), kind: 'text' });
  return tokens;
}

type Text = { content: string; /** Missing on notes from before there were versions. */ v?: number };

/** A note's text with its tags in their places. Old notes keep the tags that they were written with. */
export const noteTokens = ({ content, v = 1 }: Text) =>
  v < currentVersion ? legacyTokens(content) : textTokens(content);

/** How tags are compared: `#Reload` and `#reload` are one. */
export const tagKey = (tag: string) => tag.replace(/^#/, '').toLowerCase();

/** The keys of a note's tags, each once. */
export const tagKeysOf = (text: Text): string[] => [
  ...new Set(
    noteTokens(text)
      .filter(({ kind }) => kind === 'tag')
      .map((token) => tagKey(token.text)),
  ),
];

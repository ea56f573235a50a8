export type TextToken = { text: string; kind: 'text' | 'mention' | 'tag' };

const mark = /(?<=^|\s)[@#][A-Za-z0-9._-]{1,32}/g;

/** Splits a note's text at its @mentions and #tags. Joined again, the runs give the text. */
export function textTokens(text: string | null | undefined): TextToken[] {
  const tokens: TextToken[] = [];
  if (!text) return tokens;
  let end = 0;
  for (const { 0: found, index } of text.matchAll(mark)) {
    if (index > end) tokens.push({ text: text.slice(end, index), kind: 'text' });
    tokens.push({ text: found, kind: found.startsWith('@') ? 'mention' : 'tag' });
    end = index + found.length;
  }
  if (end < text.length) tokens.push({ text: text.slice(end), kind: 'text' });
  return tokens;
}

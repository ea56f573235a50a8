export type CoachLine = { kind: 'heading' | 'bullet' | 'paragraph'; text: string };

/** The AI coach writes with light markup: what of it a list of lines can show. */
export const coachLines = (text: string): CoachLine[] =>
  text.split('\n').flatMap((raw): CoachLine[] => {
    const line = raw.trim();
    if (!line) return [];
    const heading = /^#{1,6} (.*)/.exec(line)?.[1];
    if (heading !== undefined) return [{ kind: 'heading', text: heading }];
    const bullet = /^(?:[-*]|\d+[.)]) (.*)/.exec(line)?.[1];
    return [bullet === undefined ? { kind: 'paragraph', text: line } : { kind: 'bullet', text: `• ${bullet}` }];
  });

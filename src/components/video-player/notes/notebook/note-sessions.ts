import type { NotebookEntry } from './notebook-entry.ts';

/** Notes that were written in one go, before answers carried the name of their review. */
export type NoteSession = { id: string; startedAt: number };

type Entry = Pick<NotebookEntry, 'id' | 'createdAt' | 'author' | 'matchKey' | 'content' | 'review' | 'snapshot'>;

const minuteMs = 60_000;
/** From one header to the next of the same run. */
const sameMatchGapMs = 20 * minuteMs;
const otherMatchGapMs = 60 * minuteMs;
/** Notes around the headers belong to them. */
const leadMs = 2 * minuteMs;
const lagMs = 10 * minuteMs;

/** Such a session began its notes with its own name. */
const isHeader = ({ content }: Entry) => /^review session\b/i.test(content.trimStart().split('\n', 1)[0]!);

/** Which session each of the text-only notes belongs to, by note id. */
export function noteSessions(entries: readonly Entry[]): Map<string, NoteSession> {
  const texts = entries.filter(({ review, snapshot }) => !review && !snapshot);
  const runs: Entry[][] = [];
  const latest = new Map<string | undefined, Entry[]>();
  for (const header of texts.filter(isHeader).toSorted((a, b) => a.createdAt - b.createdAt)) {
    const run = latest.get(header.author);
    const last = run?.at(-1);
    const gapMs = last?.matchKey === header.matchKey ? sameMatchGapMs : otherMatchGapMs;
    if (run && last && header.createdAt - last.createdAt <= gapMs) run.push(header);
    else {
      const next = [header];
      runs.push(next);
      latest.set(header.author, next);
    }
  }
  const sessions = new Map<string, NoteSession>();
  for (const run of runs) {
    const [first, last] = [run[0]!, run.at(-1)!];
    const session = { id: `before-${first.createdAt}`, startedAt: first.createdAt };
    const matches = new Set(run.map(({ matchKey }) => matchKey));
    for (const { id, author, matchKey, createdAt } of texts) {
      const isNear = createdAt >= first.createdAt - leadMs && createdAt <= last.createdAt + lagMs;
      if (author === first.author && matches.has(matchKey) && isNear && !sessions.has(id)) sessions.set(id, session);
    }
  }
  return sessions;
}

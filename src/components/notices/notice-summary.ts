import { bandOf, type Notice } from './notice.ts';

type Summary = { notice: Notice; /** Others of its kind. */ more: number };

const isAnswer = (notice: Notice) => bandOf(notice) === 'done' && notice.ttlMs !== null && !notice.seen;

/**
 * The one notice that the bar shows. An answer to what the user has just done comes first, as it soon leaves by itself,
 * unless something has gone wrong since; then what waits on the user, running work, and news that nobody has read.
 */
export function noticeSummary(notices: readonly Notice[]): Summary | undefined {
  const latest = notices.find((notice) => isAnswer(notice) || bandOf(notice) === 'needs');
  if (latest && isAnswer(latest)) return { notice: latest, more: 0 };
  for (const band of ['needs', 'working'] as const) {
    const [notice, ...others] = notices.filter((known) => bandOf(known) === band);
    if (notice) return { notice, more: others.length };
  }
  const news = notices.find(({ seen }) => !seen);
  return news && { notice: news, more: 0 };
}

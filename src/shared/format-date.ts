const dayMs = 86_400_000;

const part = (options: Intl.DateTimeFormatOptions) => new Intl.DateTimeFormat('en-GB', options);
const clock = part({ hour: '2-digit', minute: '2-digit' });
const weekday = part({ weekday: 'short' });
const dayAndMonth = part({ day: 'numeric', month: 'short' });
const fullDate = part({ day: 'numeric', month: 'short', year: 'numeric' });

const startOfDay = (ms: number) => new Date(ms).setHours(0, 0, 0, 0);

/** When something was, as short as it can be told: Today 21:40, Yesterday 23:15, Tue 4 Nov, 4 Nov 2024. */
export function formatDate(timeMs: number, nowMs = Date.now()): string {
  // Days with a clock change are an hour shorter or longer.
  const daysAgo = Math.round((startOfDay(nowMs) - startOfDay(timeMs)) / dayMs);
  if (daysAgo === 0) return `Today ${clock.format(timeMs)}`;
  if (daysAgo === 1) return `Yesterday ${clock.format(timeMs)}`;
  const isThisYear = new Date(timeMs).getFullYear() === new Date(nowMs).getFullYear();
  return isThisYear ? `${weekday.format(timeMs)} ${dayAndMonth.format(timeMs)}` : fullDate.format(timeMs);
}

const dayMs = 86_400_000;

// Not by Intl: its first formatter takes 25 ms, which every start of the window would pay.
const weekdays = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];
const months = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];

export const startOfDay = (ms: number) => new Date(ms).setHours(0, 0, 0, 0);
const twoDigits = (number: number) => String(number).padStart(2, '0');

/** 09:05 */
export function formatTimeOfDay(timeMs: number): string {
  const time = new Date(timeMs);
  return `${twoDigits(time.getHours())}:${twoDigits(time.getMinutes())}`;
}

/** 4 Nov */
export function formatDay(timeMs: number): string {
  const time = new Date(timeMs);
  return `${time.getDate()} ${months[time.getMonth()]}`;
}

/** When something was, as short as it can be told: Today 21:40, Yesterday 23:15, Tue 4 Nov, 4 Nov 2024. */
export function formatDate(timeMs: number, nowMs = Date.now()): string {
  // Days with a clock change are an hour shorter or longer.
  const daysAgo = Math.round((startOfDay(nowMs) - startOfDay(timeMs)) / dayMs);
  if (daysAgo === 0) return `Today ${formatTimeOfDay(timeMs)}`;
  if (daysAgo === 1) return `Yesterday ${formatTimeOfDay(timeMs)}`;
  const time = new Date(timeMs);
  const isThisYear = time.getFullYear() === new Date(nowMs).getFullYear();
  return isThisYear ? `${weekdays[time.getDay()]} ${formatDay(timeMs)}` : `${formatDay(timeMs)} ${time.getFullYear()}`;
}

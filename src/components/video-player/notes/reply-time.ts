const part = (options: Intl.DateTimeFormatOptions) => new Intl.DateTimeFormat('en-GB', options);
const clock = part({ hour: 'numeric', minute: '2-digit' });
const dayAndMonth = part({ day: 'numeric', month: 'short' });

/** The hour for today, the day for anything older. */
export const replyTime = (timeMs: number, nowMs = Date.now()) =>
  (new Date(timeMs).toDateString() === new Date(nowMs).toDateString() ? clock : dayAndMonth).format(timeMs);

/** The frame that shows a moment begins up to this much before it. */
const frameSeconds = 1 / 30;

/** A position or length as players read it: 0:41, 17:46, 1:02:09. Whole seconds, rounded up for no more than a frame. */
export function formatTime(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds + frameSeconds));
  const parts = [Math.floor(whole / 60) % 60, whole % 60].map((part) => String(part).padStart(2, '0'));
  const hours = Math.floor(whole / 3600);
  return hours ? `${hours}:${parts.join(':')}` : parts.join(':').replace(/^0/, '');
}

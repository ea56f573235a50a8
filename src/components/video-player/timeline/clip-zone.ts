/** Seconds of the video. */
export type ClipSelection = { start: number; end: number };

const zoneSeconds = 120;
const aroundPressSeconds = 7.5;
/** The track's inside lies this far from both of its ends. */
const insetPx = 12;

export type ClipZone = ClipSelection & {
  duration: number;
  toZone(seconds: number): number;
  fromZone(seconds: number): number;
};

type ZoneInput = {
  isEditing: boolean;
  selection: ClipSelection | null;
  duration: number;
  lockedBounds?: ClipSelection;
};

/** The part of the video that fills the bar while a clip is cut. */
export function clipZone({ isEditing, selection, duration, lockedBounds }: ZoneInput): ClipZone | null {
  if (!isEditing || !(lockedBounds || selection)) return null;
  const middle = selection ? (selection.start + selection.end) / 2 : 0;
  const width = Math.min(zoneSeconds, duration);
  const from = Math.min(Math.max(0, middle - width / 2), duration - width);
  const { start, end } = lockedBounds ?? { start: from, end: from + width };
  return {
    start,
    end,
    duration: end - start,
    toZone: (seconds) => seconds - start,
    fromZone: (seconds) => seconds + start,
  };
}

/** What a press with Shift selects: a little before and after the place on the bar. */
export function clipAround(
  xPx: number,
  track: { left: number; width: number },
  duration: number,
  zoom: ClipSelection = { start: 0, end: duration },
): ClipSelection {
  const fraction = (xPx - track.left - insetPx) / Math.max(1, track.width - 2 * insetPx);
  const at = Math.min(Math.max(0, zoom.start + fraction * (zoom.end - zoom.start)), duration);
  return { start: Math.max(0, at - aroundPressSeconds), end: Math.min(duration, at + aroundPressSeconds) };
}

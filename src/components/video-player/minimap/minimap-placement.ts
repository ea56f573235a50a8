/** The floating minimap: corner and side of its square in the player's area, in CSS pixels. */
export type MinimapPlacement = { x: number; y: number; size: number };

export type MinimapDrag = {
  pointerId: number;
  startX: number;
  startY: number;
  origX: number;
  origY: number;
  origSize: number;
  kind: 'move' | 'resize';
};

/** Under the square. */
export const minimapBarPx = 26;
const smallestPx = 220;

const clamp = (value: number, low: number, high: number) => Math.min(Math.max(low, value), Math.max(low, high));

type Pointer = { pointerId: number; clientX: number; clientY: number };

/** Where a drag has brought the minimap; nothing for another pointer. */
export function dragMinimap(
  { pointerId, startX, startY, origX, origY, origSize, kind }: MinimapDrag,
  pointer: Pointer,
  area: { width: number; height: number },
): MinimapPlacement | undefined {
  if (pointer.pointerId !== pointerId) return undefined;
  const dx = pointer.clientX - startX;
  const dy = pointer.clientY - startY;
  if (kind === 'move') {
    return {
      x: clamp(origX + dx, 0, area.width - origSize),
      y: clamp(origY + dy, 0, area.height - origSize - minimapBarPx),
      size: origSize,
    };
  }
  const room = Math.min(area.width - origX, area.height - origY - minimapBarPx);
  return { x: origX, y: origY, size: Math.round(Math.min(Math.max(smallestPx, origSize + Math.max(dx, dy)), room)) };
}

/** Brings a kept placement into an area that may have shrunk since. */
export function fitMinimap(
  { x, y, size }: MinimapPlacement,
  area: { width: number; height: number },
): MinimapPlacement {
  const side = Math.min(size, area.width, area.height - minimapBarPx);
  return { x: clamp(x, 0, area.width - side), y: clamp(y, 0, area.height - side - minimapBarPx), size: side };
}

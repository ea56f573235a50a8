import { type RefObject, useLayoutEffect, useState } from 'react';

/** The rows from the top, by where each ends. */
type Ends = readonly { end: number }[];

/** How high a list may be so that no row is cut off at its foot; nothing while all rows fit. */
export function wholeRowsHeight(rows: Ends, roomPx: number): number | undefined {
  const cut = rows.findIndex(({ end }) => end > roomPx);
  return cut > 0 ? rows[cut - 1]?.end : undefined;
}

/** The height of the room around the list, as it changes. */
export function useRoom(list: RefObject<HTMLElement | null>) {
  const [roomPx, setRoomPx] = useState(Infinity);
  useLayoutEffect(() => {
    const room = list.current?.parentElement;
    if (!room) return undefined;
    const observer = new ResizeObserver(() => setRoomPx(room.clientHeight));
    observer.observe(room);
    return () => observer.disconnect();
  }, [list]);
  return roomPx;
}

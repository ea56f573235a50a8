/*
 * Floats a square board over its parent and lets the pointer move or resize it. A press notes the
 * pointer and the placement shown at that time, each move works out a new placement from that
 * start, and the end of the drag hands the last one to the remembered store. While a drag runs,
 * its placement lives in local state and takes precedence over the remembered one.
 */
import { ArrowsOutIcon } from '@phosphor-icons/react';
import { type PointerEvent, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { remembered } from '../../app/window-memory.ts';
import { IconButton } from '../../kit/button.tsx';
import { dragMinimap, fitMinimap, minimapBarPx, type MinimapDrag, type MinimapPlacement } from './minimap-placement.ts';

const placement = remembered<MinimapPlacement>('tolvanex.minimap.v1', { x: 12, y: 12, size: 220 });

type FloatingMinimapProps = { children: ReactNode; chip: ReactNode; onEnlarge(): void };

/** The small board over the picture. It is moved by its bar and sized by its corner. */
export function FloatingMinimap({ children, chip, onEnlarge }: FloatingMinimapProps) {
  const area = useRef<HTMLDivElement>(null);
  const drag = useRef<MinimapDrag>(null);
  const kept = placement.use();
  const [dragged, setDragged] = useState<MinimapPlacement>();
  const [room, setRoom] = useState<{ width: number; height: number }>();

  // Measured before the browser paints. The section is rendered only once the room is known, so it
  // never appears at an unfitted place.
  useLayoutEffect(() => {
    const element = area.current!;
    const measure = () => setRoom({ width: element.clientWidth, height: element.clientHeight });
    const sizes = new ResizeObserver(measure);
    sizes.observe(element);
    measure();
    return () => sizes.disconnect();
  }, []);

  // The fit applies to what is shown and is not written back: a map squeezed by a small window
  // returns to its remembered placement when the room grows.
  const shown = dragged ?? kept;
  const { x, y, size } = room ? fitMinimap(shown, room) : shown;
  const start = (kind: MinimapDrag['kind']) => (event: PointerEvent<HTMLElement>) => {
    // A press on a button inside the bar must stay a click, which capturing the pointer for a drag
    // could take from it.
    if (event.button !== 0 || (event.target as Element).closest('button')) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    const { pointerId, clientX: startX, clientY: startY } = event;
    // The fitted values are the start, so the map moves from where it is seen and doesn't jump.
    drag.current = { pointerId, startX, startY, origX: x, origY: y, origSize: size, kind };
  };
  const end = () => {
    drag.current = null;
    // A press without movement leaves the store untouched.
    if (dragged) placement.set(dragged);
    setDragged(undefined);
  };
  const handlers = {
    onPointerMove(event: PointerEvent) {
      const next = drag.current && room && dragMinimap(drag.current, event, room);
      if (next) setDragged(next);
    },
    onPointerUp: end,
    onPointerCancel: end,
  };
  return (
    <div ref={area} className="pointer-events-none absolute inset-0 overflow-hidden">
      {room && (
        <section
          aria-label="Minimap"
          className="pointer-events-auto absolute overflow-hidden rounded-md shadow-lg"
          style={{ left: x, top: y, width: size }}
        >
          <div className="relative aspect-square">{children}</div>
          <div
            data-picture-cover
            onPointerDown={start('move')}
            {...handlers}
            style={{ height: minimapBarPx }}
            className="flex cursor-move touch-none items-center justify-between bg-card/90 px-0.5"
          >
            <span>{chip}</span>
            <IconButton size="small" icon={ArrowsOutIcon} label="Show the whole map" onClick={onEnlarge} />
          </div>
          <div
            onPointerDown={start('resize')}
            {...handlers}
            className="absolute right-0 bottom-6.5 size-3 cursor-nwse-resize touch-none"
          />
        </section>
      )}
    </div>
  );
}

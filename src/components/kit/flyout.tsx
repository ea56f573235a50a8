import { Popover as Base } from '@base-ui/react/popover';
import { type ComponentProps, type ReactNode, useEffect, useRef, useState } from 'react';
import { usePopupClass } from './over-recording.tsx';
import { edgePx, popupLook } from './popup-look.ts';

/** Time to cross the gap between row and flyout. */
const leaveMs = 150;
/** How long a change shows itself before it fades. */
const showMs = 1500;

type FlyoutProps = Pick<ComponentProps<typeof Base.Positioner>, 'side' | 'align'> & {
  label: string;
  flyout: ReactNode;
  /** The flyout shows itself for a moment whenever this changes. */
  showOn?: string;
  children: ReactNode;
  className?: string;
};

/**
 * A panel that comes out beside its row while the pointer or the keyboard is there. It stays inside the row in the
 * page's order, so Tab goes from the row straight into it.
 */
export function Flyout({ label, flyout, showOn, children, className, side = 'left', align = 'start' }: FlyoutProps) {
  const row = useRef<HTMLDivElement>(null);
  const timer = useRef(0);
  const [open, setOpen] = useState(false);
  const [lastShown, setLastShown] = useState(showOn);
  const popupClass = usePopupClass();
  const set = (isOpen: boolean, afterMs = 0) => {
    clearTimeout(timer.current);
    if (afterMs) timer.current = window.setTimeout(setOpen, afterMs, isOpen);
    else setOpen(isOpen);
  };
  // Escape closes it for as long as pointer and focus stay in the row.
  const dismissed = useRef(false);
  const dismiss = () => {
    const wasInside = row.current?.querySelector('[role="group"]')?.contains(document.activeElement);
    dismissed.current = true;
    set(false);
    if (wasInside) row.current?.querySelector<HTMLElement>('button')?.focus();
  };
  const isHeld = () => Boolean(row.current?.matches(':hover, :has(:focus-visible)'));

  if (showOn !== lastShown) {
    setLastShown(showOn);
    setOpen(true);
  }
  useEffect(() => {
    if (!isHeld()) timer.current = window.setTimeout(setOpen, showMs, false);
    return () => clearTimeout(timer.current);
  }, [lastShown]);

  return (
    <div
      ref={row}
      className={className}
      onPointerEnter={({ pointerType }) => pointerType !== 'touch' && !dismissed.current && set(true)}
      onPointerLeave={() => {
        if (isHeld()) return;
        dismissed.current = false;
        set(false, leaveMs);
      }}
      onFocus={({ target }) => target.matches(':focus-visible') && !dismissed.current && set(true)}
      onBlur={({ relatedTarget }) => {
        if (row.current?.contains(relatedTarget)) return;
        dismissed.current = false;
        set(false);
      }}
    >
      {children}
      <Base.Root open={open} onOpenChange={(isOpen, { reason }) => !isOpen && reason === 'escape-key' && dismiss()}>
        <Base.Portal container={row}>
          <Base.Positioner
            anchor={row}
            side={side}
            align={align}
            sideOffset={8}
            positionMethod="fixed"
            collisionPadding={edgePx}
            className={`z-40 data-anchor-hidden:invisible ${popupClass}`}
          >
            <Base.Popup
              role="group"
              aria-label={label}
              initialFocus={false}
              finalFocus={false}
              className={`${popupLook} w-66 px-3 py-2`}
            >
              {flyout}
            </Base.Popup>
          </Base.Positioner>
        </Base.Portal>
      </Base.Root>
    </div>
  );
}

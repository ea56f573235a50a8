import { Popover as Base } from '@base-ui/react/popover';
import { type ComponentProps, type ReactElement, type ReactNode, useRef, useState } from 'react';
import { usePopupClass } from './over-recording.tsx';
import { edgePx, popupLook } from './popup-look.ts';

type Place = Pick<ComponentProps<typeof Base.Positioner>, 'side' | 'align' | 'sideOffset' | 'anchor'>;

type PopoverProps = Place & {
  label: string;
  /** The button that opens it. Without one, `open` and `anchor` say when and where. */
  trigger?: ReactElement;
  open?: boolean;
  onOpenChange?(open: boolean): void;
  children: ReactNode | ((close: () => void) => ReactNode);
  className?: string;
};

/** A small panel beside what it belongs to. Pressing elsewhere closes it and leaves the focus there. */
export function Popover(props: PopoverProps) {
  const { label, trigger, open, onOpenChange, children, className = 'p-3', anchor, ...place } = props;
  const [isOpen, setIsOpen] = useState(false);
  const closedOutside = useRef(false);
  const popupClass = usePopupClass();
  const change = (next: boolean) => {
    setIsOpen(next);
    onOpenChange?.(next);
  };
  return (
    <Base.Root
      open={open ?? isOpen}
      onOpenChange={(next, { reason }) => {
        closedOutside.current = reason === 'outside-press';
        change(next);
      }}
    >
      {trigger && <Base.Trigger render={trigger} />}
      <Base.Portal>
        <Base.Positioner
          align="start"
          sideOffset={4}
          {...place}
          anchor={anchor}
          collisionPadding={edgePx}
          className={`z-40 ${popupClass}`}
        >
          <Base.Popup
            aria-label={label}
            finalFocus={() => {
              if (closedOutside.current) return false;
              if (!anchor || anchor instanceof HTMLElement) return anchor ?? true;
              // From a mere place, the button of the last menu would get the focus, and every key that follows.
              return false;
            }}
            className={`${popupLook} max-h-(--available-height) overflow-auto ${className}`}
          >
            {typeof children === 'function' ? children(() => change(false)) : children}
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}

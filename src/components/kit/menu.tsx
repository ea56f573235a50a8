/*
 * Three ways to open a list of menu items: from a button, from a row of another menu, and by a
 * context press on an area. All three draw the same popup in a portal and give it the class for
 * its surroundings. The first two leave opening and closing to Base UI; the context menu controls
 * its own open state, because it must know what was pressed before it may open.
 */
import { ContextMenu as BaseContextMenu } from '@base-ui/react/context-menu';
import { Menu as Base } from '@base-ui/react/menu';
import { CaretRightIcon } from '@phosphor-icons/react';
import { type ComponentProps, type ReactElement, type ReactNode, useState } from 'react';
import { Glyph } from './glyph.tsx';
import { menuItemClass } from './menu-items.tsx';
import type { MenuItemProps } from './menu-items.tsx';
import { usePopupClass } from './over-recording.tsx';
import { edgePx, popupLook } from './popup-look.ts';

/**
 * Base UI sets `--available-height` to the room left in the window, so a long menu scrolls and
 * doesn't run past the edge.
 */
const menuLook = `${popupLook} max-h-(--available-height) w-55 overflow-auto p-1`;

type MenuProps = Pick<ComponentProps<typeof Base.Positioner>, 'side' | 'align'> & {
  /** The button that opens it; the menu takes its name. */
  trigger: ReactElement;
  children: ReactNode;
};

export function Menu({ trigger, children, side, align = 'start' }: MenuProps) {
  const popupClass = usePopupClass();
  return (
    <Base.Root>
      <Base.Trigger render={trigger} />
      <Base.Portal>
        <Base.Positioner
          side={side}
          align={align}
          sideOffset={4}
          collisionPadding={edgePx}
          className={`z-40 ${popupClass}`}
        >
          <Base.Popup data-tip-side="right" className={menuLook}>
            {children}
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}

type SubMenuProps = Pick<MenuItemProps, 'icon'> & { label: string; children: ReactNode };

export function SubMenu({ icon, label, children }: SubMenuProps) {
  // React context passes through portals, so a submenu gets the same class as the menu it opens
  // from.
  const popupClass = usePopupClass();
  return (
    <Base.SubmenuRoot>
      <Base.SubmenuTrigger className={`${menuItemClass()} data-popup-open:bg-hover`}>
        {icon && <Glyph icon={icon} className="text-muted-foreground" />}
        <span className="min-w-0 flex-1 truncate">{label}</span>
        <Glyph icon={CaretRightIcon} size={12} className="text-muted-foreground" />
      </Base.SubmenuTrigger>
      <Base.Portal>
        <Base.Positioner alignOffset={-5} collisionPadding={edgePx} className={`z-40 ${popupClass}`}>
          <Base.Popup data-tip-side="right" className={menuLook}>
            {children}
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.SubmenuRoot>
  );
}

type ContextMenuProps = {
  /** The menu for what was pressed; nothing where there is none. */
  menu(target: Element): ReactNode;
  children: ReactNode;
  className?: string;
};

/** One menu for a whole list or board: it asks what lies under the pointer. */
export function ContextMenu({ menu, children, className }: ContextMenuProps) {
  // Kept after closing, so the items are still there while the popup goes away.
  const [target, setTarget] = useState<Element>();
  const popupClass = usePopupClass();
  const [isOpen, setIsOpen] = useState(false);
  // Asked anew on each render, so an open menu follows changes in the data. `menu` therefore has
  // to be free of side effects. When it returns nothing while open, the state is corrected during
  // render, and React renders again before the empty popup reaches the screen.
  const items = target && menu(target);
  // What it was for is gone.
  if (isOpen && !items) setIsOpen(false);
  return (
    <BaseContextMenu.Root
      open={isOpen}
      onOpenChange={(opens, details) => {
        if (opens) {
          // A press on a button inside a row is taken as a press on the row. The row is likely to
          // outlast the button while the menu is open; outside any row, the pressed element itself
          // is the target.
          const pressed = details.event.target;
          // A row's fields and buttons come and go.
          const next = pressed instanceof Element ? (pressed.closest('[data-row-id]') ?? pressed) : undefined;
          // Checked before any state changes: without a menu for this spot, the opening is
          // cancelled and the former target stays.
          if (!next || !menu(next)) return details.cancel();
          setTarget(next);
        }
        // Batched with `setTarget`, so the first open render already has the items for the new
        // target. On closing, only this runs.
        setIsOpen(opens);
      }}
    >
      <BaseContextMenu.Trigger className={className}>{children}</BaseContextMenu.Trigger>
      <BaseContextMenu.Portal>
        <BaseContextMenu.Positioner collisionPadding={edgePx} className={`z-40 ${popupClass}`}>
          <BaseContextMenu.Popup data-tip-side="right" className={menuLook}>
            {items}
          </BaseContextMenu.Popup>
        </BaseContextMenu.Positioner>
      </BaseContextMenu.Portal>
    </BaseContextMenu.Root>
  );
}

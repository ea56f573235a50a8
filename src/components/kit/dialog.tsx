/*
 * Provides two modal windows made of Base UI parts: a general one with a scrolling body and
 * optional buttons, and one that asks before an act. Both are controlled: a wish to close only
 * calls onClose, and the window stays until the parent passes `open` as false. They share the
 * looks of window and backdrop, and their portals take the class from usePopupClass.
 */
import { AlertDialog } from '@base-ui/react/alert-dialog';
import { Dialog as Base } from '@base-ui/react/dialog';
import { XIcon } from '@phosphor-icons/react';
import { type ReactNode, useRef } from 'react';
import { Button, IconButton } from './button.tsx';
import { usePopupClass } from './over-recording.tsx';

/**
 * Has the same z-index as the window, which lies on top because it comes later in the portal.
 */
const backdropLook =
  'fixed inset-0 z-30 bg-board-bg/60 transition-opacity duration-150 data-ending-style:opacity-0 data-starting-style:opacity-0';
/**
 * The height stops 48px short of the screen's. In Dialog the body is the part that shrinks and
 * scrolls, so title and buttons stay in sight.
 */
const dialogLook =
  'fixed top-1/2 left-1/2 z-30 flex max-h-[calc(100vh-48px)] w-100 max-w-[calc(100vw-48px)] -translate-1/2 flex-col rounded-lg border border-border bg-popover p-4 text-small text-popover-foreground shadow-pop outline-none transition-opacity duration-150 data-ending-style:opacity-0 data-starting-style:opacity-0';

type DialogProps = {
  title: string;
  open: boolean;
  onClose(): void;
  children: ReactNode;
  /** Buttons at the foot, the main one last. */
  actions?: ReactNode;
  className?: string;
};

/** A task that needs the whole attention for a moment. */
export function Dialog({ title, open, onClose, children, actions, className = '' }: DialogProps) {
  // Lets initialFocus look for the first input inside the popup. Without one, `true` leaves the
  // choice to Base UI.
  const popup = useRef<HTMLDivElement>(null);
  const popupClass = usePopupClass();
  return (
    <Base.Root open={open} onOpenChange={(isOpen) => !isOpen && onClose()}>
      <Base.Portal className={popupClass}>
        <Base.Backdrop className={backdropLook} />
        <Base.Popup
          ref={popup}
          // Typing can begin at once.
          initialFocus={() => popup.current?.querySelector('input') ?? true}
          className={`${dialogLook} ${className}`}
        >
          <div className="mb-3 flex items-center">
            <Base.Title className="min-w-0 flex-1 text-title wrap-anywhere">{title}</Base.Title>
            <Base.Close render={<IconButton icon={XIcon} label="Close" size="small" className="-mr-1" />} />
          </div>
          <div className="min-h-0 flex-1 overflow-auto">{children}</div>
          {actions && <div className="mt-4 flex items-center justify-end gap-2">{actions}</div>}
        </Base.Popup>
      </Base.Portal>
    </Base.Root>
  );
}

type ConfirmDialogProps = {
  title: string;
  /** What happens, and to what. */
  children: ReactNode;
  /** The verb of the title: "Delete", never "OK". */
  confirm: string;
  /**
   * Runs only on a press of the main button, after onClose.
   */
  onConfirm(): void;
  open: boolean;
  onClose(): void;
  /** For what can't be undone. */
  danger?: boolean;
  /** A milder way to the same end, at the left. */
  instead?: { label: string; onChoose(): void; disabledReason?: string };
};

/** Only for what can't be undone; anything else happens at once and offers to take it back. */
export function ConfirmDialog(props: ConfirmDialogProps) {
  // `danger` is on unless the caller passes false, so a harmless question has to say so.
  const { title, children, confirm, onConfirm, open, onClose, danger = true, instead } = props;
  // This button takes the focus when the dialog opens, so Enter presses it straight away.
  const main = useRef<HTMLButtonElement>(null);
  const popupClass = usePopupClass();
  // Closes first and acts second, so the parent has already heard of the closing if the act throws
  // or opens another dialog. The milder way takes the same path; Cancel calls onClose alone.
  const closeThen = (act: () => void) => () => {
    onClose();
    act();
  };
  // Unlike the plain dialog, an alert dialog doesn't close on a press outside it. Escape still
  // does, and arrives here as a wish to close.
  return (
    <AlertDialog.Root open={open} onOpenChange={(isOpen) => !isOpen && onClose()}>
      <AlertDialog.Portal className={popupClass}>
        <AlertDialog.Backdrop className={backdropLook} />
        <AlertDialog.Popup initialFocus={main} className={dialogLook}>
          <AlertDialog.Title className="text-title wrap-anywhere">{title}</AlertDialog.Title>
          <AlertDialog.Description className="mt-1.5 mb-4 text-base wrap-anywhere text-muted-foreground">
            {children}
          </AlertDialog.Description>
          <div className="flex items-center gap-2">
            {instead && (
              <Button
                look="quiet"
                size="large"
                className="-ml-2"
                disabledReason={instead.disabledReason}
                onClick={closeThen(instead.onChoose)}
              >
                {instead.label}
              </Button>
            )}
            <span className="flex-1" />
            <Button size="large" onClick={onClose}>
              Cancel
            </Button>
            <Button ref={main} look={danger ? 'armed' : 'primary'} size="large" onClick={closeThen(onConfirm)}>
              {confirm}
            </Button>
          </div>
        </AlertDialog.Popup>
      </AlertDialog.Portal>
    </AlertDialog.Root>
  );
}

/*
 * Draws one shared tooltip at whichever element the page watcher names. The watcher hands an
 * anchor or undefined to state, and an effect then reads the tip from that anchor and follows
 * later changes of its `data-tip`. The popup opens only with an anchor whose tip has a label or a
 * reason, so a tip with nothing but `also` stays shut.
 */
import { Tooltip } from '@base-ui/react/tooltip';
import { useEffect, useState } from 'react';
import { KeyCaps } from './key-caps.tsx';
import { readTip, type Tip } from './tip.ts';
import { watchTooltips } from './tooltip-watch.ts';

export function TipText({ label, chord, reason, also }: Tip) {
  const hasMore = Boolean(reason || also);
  return (
    <>
      {label && (
        <p className="flex items-center gap-2">
          <span className={hasMore ? 'font-semibold' : ''}>{label}</span>
          <KeyCaps chord={chord} />
        </p>
      )}
      {reason && <p className={label ? 'mt-0.5 text-muted-foreground' : ''}>{reason}</p>}
      {also && (
        <p className="mt-1 flex items-center gap-2 text-muted-foreground">
          <KeyCaps chord={also.chord} />
          {also.does}
        </p>
      )}
    </>
  );
}

export const tipLook =
  'max-w-70 rounded-md border border-border bg-popover px-2 py-1.5 text-small text-popover-foreground shadow-pop';

/**
 * The window's one tooltip, mounted once. It serves every element with a `data-tip`: a tooltip component around each
 * control would cost several times the control itself, in lists above all.
 */
export function Tooltips() {
  const [anchor, setAnchor] = useState<Element>();
  // Left as it is when the anchor goes away, so the popup still has its text while it fades out.
  const [tip, setTip] = useState<Tip>({});

  // Runs once, as `setAnchor` keeps its identity; the function it returns takes the listeners and
  // the timer down on unmount.
  useEffect(() => watchTooltips(document, setAnchor), []);
  useEffect(() => {
    if (!anchor) return undefined;
    const read = () => setTip(readTip(anchor));
    read();
    const observer = new MutationObserver(read);
    observer.observe(anchor, { attributeFilter: ['data-tip'] });
    return () => observer.disconnect();
  }, [anchor]);

  // The nearest element counts, the anchor itself included. A missing or unknown side falls back
  // to the top.
  const side = anchor?.closest<HTMLElement>('[data-tip-side]')?.dataset.tipSide;
  return (
    <Tooltip.Root open={anchor !== undefined && Boolean(tip.label || tip.reason)}>
      <Tooltip.Portal>
        <Tooltip.Positioner
          anchor={anchor}
          side={side === 'left' || side === 'right' || side === 'bottom' ? side : 'top'}
          sideOffset={6}
          collisionPadding={8}
          className={`z-50 data-anchor-hidden:invisible ${anchor?.closest('.dark') ? 'dark' : ''}`}
        >
          <Tooltip.Popup
            role="tooltip"
            className={`${tipLook} transition-opacity duration-150 data-ending-style:opacity-0 data-starting-style:opacity-0`}
          >
            <TipText {...tip} />
          </Tooltip.Popup>
        </Tooltip.Positioner>
      </Tooltip.Portal>
    </Tooltip.Root>
  );
}

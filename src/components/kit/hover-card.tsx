import { PreviewCard } from '@base-ui/react/preview-card';
import { Tooltip } from '@base-ui/react/tooltip';
import type { ComponentProps, ReactElement, ReactNode } from 'react';
import { usePopupClass } from './over-recording.tsx';
import { edgePx } from './popup-look.ts';
import { tipLook } from './tooltips.tsx';

const fade = 'transition-opacity duration-150 data-ending-style:opacity-0 data-starting-style:opacity-0';

type Place = Pick<ComponentProps<typeof Tooltip.Positioner>, 'side' | 'align'>;

type HoverCardProps = Place & { card: ReactNode; /** What the card tells about. */ children: ReactElement };

/** Facts on hover and keyboard focus, then what a click does. */
export function HoverCard({ card, children, ...place }: HoverCardProps) {
  const popupClass = usePopupClass();
  return (
    <PreviewCard.Root>
      <PreviewCard.Trigger delay={300} closeDelay={150} render={children} />
      <PreviewCard.Portal>
        <PreviewCard.Positioner {...place} sideOffset={6} collisionPadding={edgePx} className={`z-40 ${popupClass}`}>
          <PreviewCard.Popup className={`${tipLook} ${fade}`}>{card}</PreviewCard.Popup>
        </PreviewCard.Positioner>
      </PreviewCard.Portal>
    </PreviewCard.Root>
  );
}

/** Where something drawn on a canvas stands in the window. */
export type DrawnAnchor = { getBoundingClientRect(): DOMRect };

type DrawnCardProps = Place & { anchor: DrawnAnchor | undefined; children: ReactNode };

/** The same card for a mark that is drawn, not an element: open while there is an anchor. */
export function DrawnCard({ anchor, children, ...place }: DrawnCardProps) {
  const popupClass = usePopupClass();
  return (
    <Tooltip.Root open={anchor !== undefined}>
      <Tooltip.Portal>
        <Tooltip.Positioner
          {...place}
          anchor={anchor}
          sideOffset={6}
          collisionPadding={edgePx}
          className={`pointer-events-none z-40 ${popupClass}`}
        >
          <Tooltip.Popup role="tooltip" className={`${tipLook} ${fade}`}>
            {children}
          </Tooltip.Popup>
        </Tooltip.Positioner>
      </Tooltip.Portal>
    </Tooltip.Root>
  );
}

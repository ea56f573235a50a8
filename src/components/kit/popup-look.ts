/** Things that float: one line, one shadow, a short fade. */
export const popupLook =
  'rounded-md border border-border bg-popover text-small text-popover-foreground shadow-pop outline-none transition-opacity duration-150 data-ending-style:opacity-0 data-starting-style:opacity-0 data-instant:transition-none';

/** Room to the window's edges, in pixels. */
export const edgePx = 8;

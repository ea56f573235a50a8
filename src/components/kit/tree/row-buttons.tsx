import type { ReactNode } from 'react';
import { IconButton, type IconButtonProps } from '../button.tsx';
import { rowButtonsClass } from '../row-look.ts';

/**
 * Buttons at the end of a tree's row, for the pointer. The tree is a single tab stop, so its keys and its menu do the
 * same for everybody else.
 */
export const RowButtons = ({ children }: { children: ReactNode }) => (
  <span aria-hidden className={rowButtonsClass}>
    {children}
  </span>
);

export const RowButton = (props: IconButtonProps) => <IconButton size="small" tabIndex={-1} {...props} />;

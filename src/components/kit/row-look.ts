import { cx } from './class-names.ts';

export type RowState = {
  selected?: boolean;
  /** The keyboard stands here. */
  cursor?: boolean;
  /** What is being played or watched. */
  current?: boolean;
  /** What is dragged would land here. */
  drop?: boolean;
  off?: boolean;
};

/** Rows of lists and trees, edge to edge. */
export const rowClass = ({ selected, cursor, current, drop, off }: RowState = {}) =>
  cx(
    'group/row relative flex items-center gap-2 px-3',
    drop ? 'bg-primary/16' : selected ? 'bg-accent' : !off && 'hover:bg-hover',
    drop ? 'inset-ring inset-ring-primary' : cursor && 'inset-ring inset-ring-ring',
    current && 'before:absolute before:inset-y-0 before:left-0 before:w-0.5 before:bg-you',
    off && 'text-muted-foreground',
  );

/** Buttons of a row: their room is kept, they appear with the pointer or the keyboard. */
export const rowButtonsClass =
  'flex opacity-0 group-hover/row:opacity-100 group-data-cursor/row:opacity-100 has-focus-visible:opacity-100';

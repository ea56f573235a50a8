import type { ReactNode } from 'react';
import { cx } from './class-names.ts';

/** Opens and closes by its height. Closed, it takes neither pointer nor focus. */
export const Fold = ({ open, children }: { open: boolean; children: ReactNode }) => (
  <div
    inert={!open}
    className={cx(
      'grid transition-[grid-template-rows,opacity] duration-200',
      open ? 'grid-rows-[1fr]' : 'grid-rows-[0fr] opacity-0',
    )}
  >
    <div className="min-h-0 overflow-hidden">{children}</div>
  </div>
);

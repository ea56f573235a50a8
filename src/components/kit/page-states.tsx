import { type ReactNode, useEffect, useState } from 'react';
import { Button } from './button.tsx';
import type { Tip } from './tip.ts';

type WordsProps = { title: string; children?: ReactNode };

/** What belongs here, then how to get it. */
export const Empty = ({ title, children }: WordsProps) => (
  <div className="grid content-start gap-1.5">
    <p className="font-semibold">{title}</p>
    {children && <div className="text-muted-foreground">{children}</div>}
  </div>
);

type FailedProps = WordsProps & { action?: string; onAction?(): void; /** The error as it came. */ raw?: string };

/** What happened, then one button. */
export const Failed = ({ title, children, action = 'Try again', onAction, raw }: FailedProps) => {
  const tip: Tip | undefined = raw ? { reason: raw } : undefined;
  return (
    <div role="alert" className="grid content-start justify-items-start gap-1.5">
      <p className="font-semibold">{title}</p>
      {children && <div className="text-muted-foreground">{children}</div>}
      {onAction && (
        <Button size="small" tip={tip} onClick={onAction}>
          {action}
        </Button>
      )}
    </div>
  );
};

/** A still bar in the shape of what comes. */
export const Bar = ({ width, height = 8 }: { width: string | number; height?: number }) => (
  <span aria-hidden className="block shrink-0 rounded-[3px] bg-surface-2" style={{ width, height }} />
);

/** Shows nothing in the first moment: a flash of bars is worse than a short wait. */
export function Loading({ label = 'Loading', children }: { label?: string; children: ReactNode }) {
  const [late, setLate] = useState(false);
  useEffect(() => {
    const timer = setTimeout(setLate, 150, true);
    return () => clearTimeout(timer);
  }, []);
  return (
    <div role="status" aria-label={label} className={late ? '' : 'invisible'}>
      {children}
    </div>
  );
}

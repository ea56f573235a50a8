import type { ReactNode } from 'react';

/** One screenful of the kit page. */
export const Sheet = ({ label, columns, children }: { label: string; columns: string; children: ReactNode }) => (
  <section
    aria-label={label}
    className="grid h-200 content-start gap-x-8 gap-y-4 overflow-hidden border-b border-border px-6 py-5"
    style={{ gridTemplateColumns: columns }}
  >
    {children}
  </section>
);

type BoxProps = { title: string; wide?: boolean; children: ReactNode };

export const Box = ({ title, wide = false, children }: BoxProps) => (
  <section className={wide ? 'col-span-2 min-w-0' : 'min-w-0'}>
    <h2 className="mb-3 border-b border-border pb-1.5 font-semibold">{title}</h2>
    {children}
  </section>
);

type StateProps = { name: string; /** Forced on the control, see `forceStates`. */ show?: string; children: ReactNode };

/** A caption at the left, the control in one state at the right. */
export const State = ({ name, show, children }: StateProps) => (
  <div className="grid grid-cols-[56px_minmax(0,1fr)]">
    <span className="leading-7 text-muted-foreground">{name}</span>
    <div data-show={show} className="flex min-h-7 items-center *:flex-1">
      {children}
    </div>
  </div>
);

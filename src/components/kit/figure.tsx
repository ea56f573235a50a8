import type { ReactNode } from 'react';

type FigureProps = {
  label: string;
  value: string;
  unit?: string;
  /** A comparison under the figure. */ children?: ReactNode;
};

/** A figure standing alone, its label above it. */
export const Figure = ({ label, value, unit, children }: FigureProps) => (
  <div>
    <p className="text-muted-foreground">{label}</p>
    <p className="text-figure font-stretch-semi-condensed">
      {value}
      {unit && <span className="text-title font-normal text-muted-foreground"> {unit}</span>}
    </p>
    {children && <p className="text-muted-foreground">{children}</p>}
  </div>
);

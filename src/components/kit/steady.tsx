type SteadyProps = {
  children: string;
  /** Every text that may stand here. */
  among: readonly string[];
  align?: 'left' | 'center' | 'right';
  className?: string;
};

const aligned = { left: 'justify-items-start', center: 'justify-items-center', right: 'justify-items-end' };

/** A label as wide as the widest text it may show, so that nothing beside it moves when it changes. */
export const Steady = ({ children, among, align = 'left', className = '' }: SteadyProps) => (
  <span className={`inline-grid ${aligned[align]} ${className}`}>
    {among.map((text) => (
      <span key={text} aria-hidden className="invisible [grid-area:1/1]">
        {text}
      </span>
    ))}
    <span className="[grid-area:1/1]">{children}</span>
  </span>
);

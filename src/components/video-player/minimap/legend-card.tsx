/*
 * Explains a map layer's colours in a card that belongs to a small button. `LegendButton` always
 * renders the card and leaves its display to CSS: it appears while the group is hovered or holds
 * focus, so the keyboard opens it too and no state is kept. The card itself depends on its model
 * alone.
 */
import { CaretRightIcon, ListBulletsIcon } from '@phosphor-icons/react';
import { IconButton } from '../../kit/button.tsx';
import { cx } from '../../kit/class-names.ts';
import { Glyph } from '../../kit/glyph.tsx';

/** What the colours of a layer mean. */
export type LegendModel = {
  header: string;
  note?: string;
  /**
   * Left out, the inline style sets nothing and the muted text colour of the class applies.
   */
  noteColor?: string;
  /**
   * The label doubles as the React key, so no two rows of a model may share one.
   */
  rows: { label: string; color: string; /** Shown beside the other, half and half. */ pairColor?: string }[];
  /**
   * Folded away until its title is clicked; each line is its own key and must be unique as well.
   */
  more?: { title: string; lines: string[] };
};

/**
 * Embedded, the card drops its width, padding, background and shadow and leaves them to its
 * surroundings.
 */
function LegendCard({ model, embedded = false }: { model: LegendModel; embedded?: boolean }) {
  const { header, note, noteColor, rows, more } = model;
  return (
    <div className={cx('flex flex-col gap-1.5', !embedded && 'w-60 rounded-md bg-popover p-3 shadow-lg')}>
      <p className="font-semibold">{header}</p>
      {note && (
        <p className="text-muted-foreground" style={{ color: noteColor }}>
          {note}
        </p>
      )}
      <ul className="flex flex-col gap-1">
        {rows.map(({ label, color, pairColor }) => (
          <li key={label} className="flex items-center gap-2">
            <span className="flex size-2.5 overflow-hidden rounded-[2px]">
              <span className="flex-1" style={{ background: color }} />
              {pairColor && <span className="flex-1" style={{ background: pairColor }} />}
            </span>
            {label}
          </li>
        ))}
      </ul>
      {more && (
        <details className="group/more">
          <summary className="flex cursor-default list-none items-center gap-1 text-muted-foreground">
            <Glyph icon={CaretRightIcon} size={12} className="transition-transform group-open/more:rotate-90" />
            {more.title}
          </summary>
          <ul className="mt-1 flex flex-col gap-1 text-muted-foreground">
            {more.lines.map((line) => (
              <li key={line}>{line}</li>
            ))}
          </ul>
        </details>
      )}
    </div>
  );
}

/** The legend behind a small button, open while the pointer is there. */
export const LegendButton = ({ model }: { model: LegendModel }) => (
  <div data-nodrag className="group absolute top-2 left-3">
    <IconButton icon={ListBulletsIcon} label="Map control legend" />
    <div className="hidden group-focus-within:block group-hover:block">
      <LegendCard model={model} />
    </div>
  </div>
);

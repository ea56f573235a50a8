/*
 * Draws rows under column headings and lets the headings ask for another order. Nothing is sorted
 * here: a press calls onSort with a column and a direction, and the parent answers with reordered
 * rows and a new `sort`.
 */
import { CaretDownIcon, CaretUpIcon } from '@phosphor-icons/react';
import type { ReactNode } from 'react';
import { cx } from './class-names.ts';
import { Glyph } from './glyph.tsx';
import { Press } from './press.tsx';
import type { Tip } from './tip.ts';

/**
 * `id` is the React key and the name used in Sort, so it must be unique among the columns.
 */
export type Column<Row> = {
  id: string;
  title: string;
  cell(row: Row): ReactNode;
  /** Names stand left, figures right, so that a column reads downwards. */
  figures?: boolean;
  /**
   * Works only if the table also has onSort. Otherwise the heading is bare text, and `tip` isn't
   * shown either.
   */
  sorts?: boolean;
  tip?: Tip | string;
};

export type Sort = { column: string; descending: boolean };

type DataTableProps<Row> = {
  label: string;
  columns: readonly Column<Row>[];
  rows: readonly Row[];
  /**
   * The React key of the row: unique, and the same after a new sort, so that React moves rows
   * instead of refilling them.
   */
  keyOf(row: Row): string;
  /** The rows come sorted; the header tells how and asks for another order. */
  sort?: Sort;
  onSort?(sort: Sort): void;
};

export function DataTable<Row>({ label, columns, rows, keyOf, sort, onSort }: DataTableProps<Row>) {
  const heading = ({ id, title, sorts, figures, tip }: Column<Row>) => {
    if (!sorts || !onSort) return title;
    const sorted = sort?.column === id;
    // The sorted column turns round, while another starts descending for figures and ascending for
    // names. From a name column, a press on a figures column asks for descending, the next press
    // for ascending.
    const descending = sorted ? !sort.descending : Boolean(figures);
    return (
      <Press
        tip={tip}
        onClick={() => onSort({ column: id, descending })}
        className={cx('inline-flex items-center gap-1 hover:text-foreground', sorted && 'text-foreground')}
      >
        {title}
        {sorted && <Glyph icon={sort.descending ? CaretDownIcon : CaretUpIcon} size={12} />}
      </Press>
    );
  };
  // Undefined leaves aria-sort off the columns that aren't sorted.
  const order = (id: string) => (sort?.column !== id ? undefined : sort.descending ? 'descending' : 'ascending');
  return (
    <table aria-label={label} className="w-full border-collapse">
      <thead>
        <tr className="h-6 border-b border-border text-muted-foreground">
          {columns.map((column) => (
            <th
              key={column.id}
              scope="col"
              aria-sort={order(column.id)}
              className={cx('px-2 font-normal whitespace-nowrap', column.figures ? 'text-right' : 'text-left')}
            >
              {heading(column)}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map((row) => (
          <tr key={keyOf(row)} className="h-6.5 hover:bg-hover">
            {columns.map((column) => (
              <td key={column.id} className={cx('px-2', column.figures && 'text-right font-stretch-semi-condensed')}>
                {column.cell(row)}
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
}

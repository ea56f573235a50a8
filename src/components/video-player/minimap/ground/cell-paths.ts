/** Where a grid of cells lies, in radar pixels. */
export type CellLayout = { left: number; top: number; cell: number; columns: number; rows: number };

/** Asked with row × columns + column. */
export type HasCell = (at: number) => boolean;

/** What a path is made of; a `Path2D` in the window. */
export type PathPen = Pick<Path2D, 'rect' | 'moveTo' | 'lineTo'>;

/** Neighbouring squares overlap a little, or the canvas would show hair lines between them. */
const overlapPx = 0.5;

/** The cells as an area, and the lines around it. */
export function cellPaths(layout: CellLayout, has: HasCell): { fill: Path2D; outline: Path2D } {
  const paths = { fill: new Path2D(), outline: new Path2D() };
  traceCells(layout, has, paths.fill, paths.outline);
  return paths;
}

export function traceCells(
  { left, top, cell, columns, rows }: CellLayout,
  has: HasCell,
  fill: PathPen,
  outline: PathPen,
) {
  for (let row = 0; row < rows; row++) {
    const y = top + row * cell;
    for (let column = 0; column < columns; column++) {
      if (!has(row * columns + column)) continue;
      // One rectangle a run: a region has thousands of cells.
      const start = column;
      while (column + 1 < columns && has(row * columns + column + 1)) column++;
      const end = column + 1;
      const x0 = left + start * cell;
      const x1 = left + end * cell;
      fill.rect(x0, y, x1 - x0 + overlapPx, cell + overlapPx);
      for (const x of [x0, x1]) {
        outline.moveTo(x, y);
        outline.lineTo(x, y + cell);
      }
      traceOpenSide(
        start,
        end,
        (at) => row > 0 && has((row - 1) * columns + at),
        (from, to) => {
          outline.moveTo(left + from * cell, y);
          outline.lineTo(left + to * cell, y);
        },
      );
      traceOpenSide(
        start,
        end,
        (at) => row + 1 < rows && has((row + 1) * columns + at),
        (from, to) => {
          outline.moveTo(left + from * cell, y + cell);
          outline.lineTo(left + to * cell, y + cell);
        },
      );
    }
  }
}

/** The stretches of a run of cells that have no neighbour on one side. */
function traceOpenSide(start: number, end: number, isClosed: HasCell, draw: (from: number, to: number) => void) {
  for (let from = start; from < end; from++) {
    if (isClosed(from)) continue;
    let to = from + 1;
    while (to < end && !isClosed(to)) to++;
    draw(from, to);
    from = to;
  }
}

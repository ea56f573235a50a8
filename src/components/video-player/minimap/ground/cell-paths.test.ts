/*
 * Checks the outlines and filled areas traced around small regions written as text. One recording
 * pen serves for both kinds of output, and its strokes are compared as strings.
 */
import { expect, test } from 'vitest';
import { traceCells } from './cell-paths.ts';

/** Draws a region given as rows of text, each cell 10 wide, and lists the strokes around it. */
function trace(rows: string[]) {
  const lines: string[] = [];
  const areas: string[] = [];
  let from = '';
  const pen = {
    rect: (...area: number[]) => void areas.push(area.join()),
    moveTo: (x: number, y: number) => void (from = `${x},${y}`),
    lineTo: (x: number, y: number) => void lines.push(`${from}-${x},${y}`),
  };
  const layout = { left: 0, top: 100, cell: 10, columns: rows[0]!.length, rows: rows.length };
  traceCells(layout, (at) => rows.join('')[at] === 'x', pen, pen);
  // Sorted, so the tests don't depend on the order in which strokes are drawn.
  return { lines: lines.toSorted(), areas };
}

test('cells in a row are one area with one line around it', () => {
  // The area is half a unit larger than its two cells each way, while the lines stay on the exact
  // edges.
  expect(trace(['.xx'])).toEqual({
    areas: ['10,100,20.5,10.5'],
    lines: ['10,100-10,110', '10,100-30,100', '10,110-30,110', '30,100-30,110'],
  });
});

test('no line runs between neighbours', () => {
  // Three horizontal lines and four vertical ones: a side that runs over two rows counts once for
  // each row.
  const { lines } = trace(['xx', 'x.']);
  expect(lines).not.toContain('0,110-20,110');
  expect(lines).toContain('10,110-20,110');
  expect(lines).toHaveLength(7);
});

test('cells that touch at a corner are two squares', () => {
  // Four sides for each square, with none joined at the shared corner.
  expect(trace(['x.', '.x']).lines).toHaveLength(8);
});

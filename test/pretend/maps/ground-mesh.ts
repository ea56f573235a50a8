import { type Ground, groundCell, type Storey } from './ground.ts';

type Point = [x: number, y: number, z: number];

/** The walls and floors of a plan as triangles, in the GEO1 format. */
export function encodeGroundMesh(ground: Ground): Uint8Array {
  const { plan, columns, rows, storeys } = ground;
  const vertices = new Map<string, number>();
  const positions: number[] = [];
  const indices: number[] = [];
  /** Columns and rows run over the grid's corners; heights are as in the world. */
  const addQuad = (...corners: Point[]) => {
    const quad = corners.map(([column, row, z]) => {
      const point = [plan.left + column * groundCell, plan.top - row * groundCell, z];
      const key = point.join();
      if (!vertices.has(key)) {
        vertices.set(key, vertices.size);
        positions.push(...point);
      }
      return vertices.get(key)!;
    });
    indices.push(quad[0]!, quad[1]!, quad[2]!, quad[0]!, quad[2]!, quad[3]!);
  };
  storeys.forEach((storey, i) => {
    const surface = surfaceOf(storey, storeys[i + 1]);
    addLevelGround(surface, columns, rows, addQuad);
    addUprights(surface, columns, rows, addQuad);
  });

  const file = new ArrayBuffer(12 + 4 * positions.length + 4 * indices.length);
  new Uint8Array(file).set(Buffer.from('GEO1'));
  new Uint32Array(file, 4, 2).set([positions.length / 3, indices.length]);
  new Float32Array(file, 12, positions.length).set(positions);
  new Uint32Array(file, 12 + 4 * positions.length).set(indices);
  return new Uint8Array(file);
}

/** The top of whatever fills each cell: ground, crate or wall. */
function surfaceOf({ z, topZ }: Storey, above?: Storey): Float32Array {
  return z.map((height, at) => {
    if (!Number.isNaN(height)) return height;
    // A ramp that comes down from above must not end under the walls beside it.
    const ceiling = above?.z[at] ?? Number.NaN;
    return ceiling < topZ ? ceiling : topZ;
  });
}

type AddQuad = (...corners: Point[]) => void;

/** Covers the surface with rectangles, each as large as its height allows. */
function addLevelGround(surface: Float32Array, columns: number, rows: number, addQuad: AddQuad) {
  const covered = new Uint8Array(surface.length);
  for (let at = 0; at < surface.length; at++) {
    if (covered[at]) continue;
    const z = surface[at]!;
    const x = at % columns;
    const y = Math.floor(at / columns);
    const isFree = (column: number, row: number) =>
      surface[row * columns + column] === z && !covered[row * columns + column];
    let right = x + 1;
    while (right < columns && isFree(right, y)) right++;
    let bottom = y + 1;
    const rowIsFree = (row: number) => {
      for (let column = x; column < right; column++) if (!isFree(column, row)) return false;
      return true;
    };
    while (bottom < rows && rowIsFree(bottom)) bottom++;
    for (let row = y; row < bottom; row++) covered.fill(1, row * columns + x, row * columns + right);
    addQuad([x, y, z], [right, y, z], [right, bottom, z], [x, bottom, z]);
  }
}

/** Joins neighbouring heights, a wall for each straight run of the same two. */
function addUprights(surface: Float32Array, columns: number, rows: number, addQuad: AddQuad) {
  const addRuns = (lines: number, length: number, cellOf: (line: number, along: number) => number, across: number) => {
    const corner = (line: number, along: number, z: number): Point =>
      across === 1 ? [line + 1, along, z] : [along, line + 1, z];
    for (let line = 0; line + 1 < lines; line++) {
      for (let from = 0; from < length;) {
        const low = surface[cellOf(line, from)]!;
        const high = surface[cellOf(line, from) + across]!;
        let to = from + 1;
        while (to < length && surface[cellOf(line, to)] === low && surface[cellOf(line, to) + across] === high) to++;
        if (low !== high)
          addQuad(corner(line, from, low), corner(line, to, low), corner(line, to, high), corner(line, from, high));
        from = to;
      }
    }
  };
  addRuns(columns, rows, (line, along) => along * columns + line, 1);
  addRuns(rows, columns, (line, along) => line * columns + along, columns);
}

/**
 * A map drawn as text, one character a cell:
 *
 *     map de_mirage  cell 72  height 200  at -2974 1457
 *     t tspawn  m middle -64  r tramp ~  a bombsite-a  d default
 *     site A ad
 *     floor 0
 *     ####
 *     #tt#
 *
 * The head names the map, the edge of a cell, the height of walls and the world position of the plan's
 * upper left corner. Then each letter gets a region and, if it isn't 0, its height above the floor; `~`
 * makes it a slope between its neighbours. `site` lists the letters where the bomb can be planted.
 * A further `floor` is a storey, drawn in full.
 */
export type Plan = {
  map: string;
  cellSize: number;
  wallHeight: number;
  left: number;
  top: number;
  letters: Map<string, { region: string; height: number | 'slope'; site: number }>;
  floors: { z: number; rows: string[][] }[];
};

/** What isn't a letter of the legend. */
export const symbols = {
  wall: '#',
  /** Ground without a region. */
  plain: '.',
  door: 'D',
  /** Stairs or a ramp, of the region beside them. */
  stairs: '/',
  /** A crate one can jump on, and a stack of two. */
  crate: '+',
  stack: '%',
  /** The floor goes on a storey lower. */
  down: '*',
} as const;

/** Walls across a corner of the cell: the filled one. */
export const cornerWalls = { lowerRight: '◢', lowerLeft: '◣', upperLeft: '◤', upperRight: '◥' } as const;

export function parsePlan(text: string): Plan {
  const lines = text.split('\n').map((line) => line.trimEnd());
  const head = /^map (\w+)\s+cell (\d+)\s+height (\d+)\s+at (-?\d+) (-?\d+)$/.exec(lines[0] ?? '');
  if (!head) throw new Error(`A plan begins with "map NAME  cell N  height N  at X Y", not "${lines[0]}"`);
  const [cellSize, wallHeight, left, top] = head.slice(2).map(Number) as [number, number, number, number];
  const plan: Plan = { map: head[1]!, cellSize, wallHeight, left, top, letters: new Map(), floors: [] };
  for (const line of lines.slice(1)) {
    const floor = plan.floors.at(-1);
    const newFloor = /^floor (-?\d+)$/.exec(line);
    if (newFloor) plan.floors.push({ z: Number(newFloor[1]), rows: [] });
    else if (floor) {
      if (line) floor.rows.push(Array.from(line));
    } else if (line.startsWith('site ')) readSite(line, plan.letters);
    else readLegend(line, plan.letters);
  }
  const width = plan.floors[0]?.rows[0]?.length ?? 0;
  const height = plan.floors[0]?.rows.length;
  for (const { z, rows } of plan.floors) {
    const odd = rows.findIndex((row) => row.length !== width);
    if (odd >= 0) throw new Error(`Floor ${z}, row ${odd + 1} has ${rows[odd]!.length} cells, not ${width}`);
    if (rows.length !== height) throw new Error(`Floor ${z} has ${rows.length} rows, not ${height}`);
  }
  return plan;
}

function readLegend(line: string, letters: Plan['letters']) {
  for (const [, letter, region, height] of line.matchAll(/(\S) ([a-z0-9-]{2,})(?: (~|-?\d+))?/g)) {
    letters.set(letter!, { region: region!, height: height === '~' ? 'slope' : Number(height ?? 0), site: 0 });
  }
}

function readSite(line: string, letters: Plan['letters']) {
  const [, site, covered = ''] = line.split(' ');
  for (const letter of covered) {
    const cell = letters.get(letter);
    if (!cell) throw new Error(`Site ${site} covers "${letter}", which has no region`);
    cell.site = site === 'A' ? 1 : 2;
  }
}

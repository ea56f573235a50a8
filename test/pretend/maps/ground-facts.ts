/*
 * Derives the facts of a made-up map from its nav grid and its ground. Regions and bombsites are
 * measured on the grid's slots, which are grouped by number and turned into world positions. Doors
 * are read from the ground's storeys instead, because the way a door faces depends on the solid
 * cells beside it. `membership` and the slot arrays of the grid must share one order, since a
 * slot's index is the link between them.
 */
import { countAssigned, noRegion, regionNamesOf } from '../../../src/shared/maps/callout-topology.ts';
import { type MapFacts, type MapGate, topologyFormat } from '../../../src/shared/maps/map-facts.ts';
import type { NavGrid } from '../../../src/shared/maps/nav-grid.ts';
import { levelOfHeight, radarCalibrationOf } from '../../../src/shared/maps/radar-calibration.ts';
import { type Ground, groundCell } from './ground.ts';

const doorHeight = 110;

/** What `<map>.map.json` tells about a grid: where each region, bombsite and door is. */
export function factsOfGrid(ground: Ground, grid: NavGrid, membership: Uint8Array): MapFacts {
  const { map } = ground.plan;
  const { formatVersion, fhfChecksum, gridWorld, slotCount } = grid;
  const { walkable, assigned } = countAssigned(membership, grid.slotFlags);
  // One list for each region number up to and including `noRegion`, so that a slot without a
  // region has a list to go to as well. Without that last list the push below would fail.
  const slotsOf = Array.from({ length: noRegion + 1 }, (): number[] => []);
  membership.forEach((region, slot) => slotsOf[region]!.push(slot));
  return {
    format: topologyFormat,
    map,
    nav: { formatVersion, fhfChecksum, gridWorld, slotCount },
    diagnostics: { walkableSlots: walkable, assignedSlots: assigned, coverage: assigned / walkable, overlapSlots: 0 },
    regions: Object.fromEntries(regionNamesOf(map).map(({ id }, i) => [id, describeRegion(map, grid, slotsOf[i]!)])),
    sites: [1, 2].flatMap((site) => describeSite(grid, site)),
    gates: findGates(ground),
  };
}

/**
 * The world position of the middle of the slot's cell; world y falls as rows grow. With the origin
 * at 0, 0 and cells of 12, column 2 and row 2 give 30, -30.
 */
function positionOfSlot(grid: NavGrid, slot: number): [x: number, y: number] {
  const cell = grid.slotCell[slot]!;
  return [
    grid.originX + (grid.cellIx[cell]! + 0.5) * grid.gridWorld,
    grid.originY - (grid.cellIy[cell]! + 0.5) * grid.gridWorld,
  ];
}

/**
 * An empty list would give NaN, so callers return early when they have no slots.
 */
const mean = (values: number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;

/**
 * `slots` may be empty: a region that the plan leaves out is still listed, with null for its
 * centre and level.
 */
function describeRegion(map: string, grid: NavGrid, slots: number[]): MapFacts['regions'][string] {
  if (!slots.length) return { slotCount: 0, center: null, level: null };
  const points = slots.map((slot) => positionOfSlot(grid, slot));
  const middle = [mean(points.map(([x]) => x)), mean(points.map(([, y]) => y))] as const;
  // The middle of a bent corridor lies in its walls: take the nearest ground.
  const distance = ([x, y]: [number, number]) => Math.hypot(x - middle[0], y - middle[1]);
  // The centre is thus the position of one of the region's own slots. On a tie the earlier slot
  // stays.
  const center = points.reduce((best, point) => (distance(point) < distance(best) ? point : best));
  const calibration = radarCalibrationOf(map)!;
  // A region whose slots lie on more than one radar level gets null, not the level of its larger
  // part.
  const levels = new Set(slots.map((slot) => levelOfHeight(calibration, grid.slotZ[slot]!)));
  return { slotCount: slots.length, center, level: levels.size === 1 ? [...levels][0]! : null };
}

/**
 * Gives a list of one site or none, for `flatMap` to join. The polygon is the box around the
 * site's slots, so it may cover ground that belongs to no site.
 */
function describeSite(grid: NavGrid, site: number): MapFacts['sites'] {
  const slots = [...grid.slotSite.keys()].filter((slot) => grid.slotSite[slot] === site);
  if (!slots.length) return [];
  const points = slots.map((slot) => positionOfSlot(grid, slot));
  // Positions are the middles of cells, so the box grows by half a cell on each side: middles at
  // 30 and 54 with cells of 12 give edges at 24 and 60.
  const half = grid.gridWorld / 2;
  const left = Math.min(...points.map(([x]) => x)) - half;
  const right = Math.max(...points.map(([x]) => x)) + half;
  const bottom = Math.min(...points.map(([, y]) => y)) - half;
  const top = Math.max(...points.map(([, y]) => y)) + half;
  return [
    {
      letter: site === 1 ? 'A' : 'B',
      polygon: [
        [left, top],
        [right, top],
        [right, bottom],
        [left, bottom],
      ],
      zMin: Math.min(...slots.map((slot) => grid.slotZ[slot]!)),
    },
  ];
}

/** Every door of the plan; each plan cell of it is a leaf, hinged at one end of the doorway. */
function findGates({ plan, columns, perPlanCell, storeys }: Ground): MapGate[] {
  return storeys.flatMap(({ gate, z }) =>
    [...new Set(gate)].filter(Boolean).map((id): MapGate => {
      // Indices run row by row, so the first cell found is in the door's top row. Its height
      // serves as the floor of the whole door.
      const cells = [...gate.keys()].filter((at) => gate[at] === id);
      const xs = cells.map((at) => at % columns);
      const ys = cells.map((at) => Math.floor(at / columns));
      const left = Math.min(...xs);
      const top = Math.min(...ys);
      const width = Math.max(...xs) + 1 - left;
      const depth = Math.max(...ys) + 1 - top;
      const floor = z[cells[0]!]!;
      // One passes between the walls at the doorway's ends.
      const isWall = (x: number, y: number) => Number.isNaN(z[y * columns + x]!);
      // Walls to the left and right mean that the door lies along a row and is passed up or down
      // the plan. Otherwise it is taken to lie along a column.
      const closesRow = isWall(left - 1, top) && isWall(left + width, top);
      // Takes corners of cells, not middles, and fractions too. As y falls with the rows, the
      // box's `min` comes from the bottom row and its `max` from the top one.
      const point = (column: number, row: number) => ({
        x: plan.left + column * groundCell,
        y: plan.top - row * groundCell,
        z: floor,
      });
      // Two plan cells side by side, at 6 ground cells each, are 12 wide and make 2 leaves.
      const leaves = (closesRow ? width : depth) / perPlanCell;
      const middle = closesRow ? top + depth / 2 : left + width / 2;
      // The probes lie one ground cell off the door, on the two sides from which one walks through
      // it.
      return {
        id,
        key: `${plan.map}-door-${id}`,
        kind: 'door',
        entityKey: String(1000 + id),
        entityType: 'prop_door_rotating',
        model: 'models/props/doors/pretend_door.vmdl',
        min: point(left, top + depth),
        max: { ...point(left + width, top), z: floor + doorHeight },
        soundRadius: 1100,
        probes: closesRow
          ? [point(left + width / 2, top - 1), point(left + width / 2, top + depth + 1)]
          : [point(left - 1, top + depth / 2), point(left + width + 1, top + depth / 2)],
        defaultOpen: false,
        activationCost: 112,
        closedPoses: Array.from({ length: leaves }, (_, leaf) => ({
          position: closesRow ? point(left + leaf * perPlanCell, middle) : point(middle, top + leaf * perPlanCell),
          // A leaf points away from its hinge: along the row, or down the column.
          angles: { x: 0, y: closesRow ? 0 : -90, z: 0 },
        })),
      };
    }),
  );
}

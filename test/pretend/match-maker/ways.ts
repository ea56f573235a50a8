/*
 * Lays a net of standing places over the ground of a map and finds walking routes on it. The
 * constructor keeps the plan cells where a body fits, then links neighbours by the climbs and
 * drops between them. The first question about a goal measures the distances to it and stores
 * them, so later ones just look them up. A next point comes from stepping down those distances,
 * looking ahead while the straight line can be walked. Spot ids double as indexes into the arrays.
 */
import { regionNamesOf } from '../../../src/shared/maps/callout-topology.ts';
import type { Vector } from '../../../src/shared/records/basics.ts';
import { groundCell } from '../maps/ground.ts';
import { type Arena, stepHeight } from './arena.ts';

/** A place to stand, in the middle of a plan cell. */
export type Spot = Vector & { id: number; region: string | undefined; site: number };

/**
 * `to` is the spot at the other end: where the way leads in `waysFrom`, but where it starts in
 * `waysTo`.
 */
type Way = { to: number; cost: number };

const jumpHeight = 60;
const dropHeight = 200;
/** Nobody hops over boxes when there is a way around. */
const jumpCost = 150;

const around = [-1, 0, 1].flatMap((dy) => [-1, 0, 1].map((dx) => [dx, dy] as const)).filter(([dx, dy]) => dx || dy);

/** The ways between the cells of a plan. */
export class Ways {
  readonly spots: readonly Spot[];
  private readonly arena: Arena;
  private readonly waysTo: readonly Way[][];
  /**
   * Distances by the id of their goal. The arrays are handed out as they are, so a caller that
   * wrote to one would spoil later routes.
   */
  private readonly fields = new Map<number, Float32Array>();
  private readonly spotsByRegions = new Map<string, Spot[]>();
  private readonly spotByCell = new Map<number, Spot[]>();
  private readonly planColumns: number;

  constructor(arena: Arena) {
    this.arena = arena;
    const { ground } = arena.map;
    const { plan, perPlanCell, columns, storeys } = ground;
    const regions = regionNamesOf(plan.map).map(({ id }) => id);
    const rows = plan.floors[0]!.rows.length;
    this.planColumns = plan.floors[0]!.rows[0]!.length;
    const spots: Spot[] = [];
    for (let cell = 0; cell < rows * this.planColumns; cell++) {
      // The middle of the plan cell in ground cells: with 4 to a plan cell, plan column 3 gives 3
      // * 4 + 2 = 14.
      const column = (cell % this.planColumns) * perPlanCell + perPlanCell / 2;
      const row = Math.floor(cell / this.planColumns) * perPlanCell + perPlanCell / 2;
      const at = row * columns + column;
      for (const { z, region, site, below } of storeys) {
        // The four ground cells around the middle: room for a body, and no crate.
        const heights = [at, at - 1, at - columns, at - columns - 1].map((i) => z[i]!);
        // The comparison is negated so that a NaN height, which fails any comparison, rules the
        // cell out too.
        if (below[at] || !(Math.max(...heights) - Math.min(...heights) <= stepHeight) || this.isCrate(cell, z[at]!))
          continue;
        // The id must equal the position in the list, since ways and distances are looked up by
        // it.
        const spot = {
          id: spots.length,
          x: plan.left + column * groundCell,
          y: plan.top - row * groundCell,
          z: z[at]!,
          region: regions[region[at]!],
          site: site[at]!,
        };
        spots.push(spot);
        // A cell can hold several spots, one for each storey that has room.
        this.spotByCell.set(cell, [...(this.spotByCell.get(cell) ?? []), spot]);
      }
    }
    this.spots = spots;
    // Needs the spots, the cells and the column count from above, so it comes last.
    this.waysTo = this.findWays();
  }

  spotsIn(...regions: readonly string[]): readonly Spot[] {
    const key = regions.join();
    let spots = this.spotsByRegions.get(key);
    if (!spots) {
      spots = this.spots.filter(({ region }) => region !== undefined && regions.includes(region));
      this.spotsByRegions.set(key, spots);
    }
    return spots;
  }

  /** The spot one stands on, or the nearest beside it. */
  spotAt({ x, y, z }: Vector): Spot {
    const { plan } = this.arena.map.ground;
    const column = Math.floor((x - plan.left) / plan.cellSize);
    const row = Math.floor((plan.top - y) / plan.cellSize);
    let nearest = this.spots[0]!;
    let nearestGap = Infinity;
    for (const [dx, dy] of [[0, 0] as const, ...around]) {
      for (const spot of this.spotByCell.get((row + dy) * this.planColumns + column + dx) ?? []) {
        // Height weighs three times as much as plan distance, to stay on the right storey: 40
        // units aside scores 40, 20 units up scores 60. With no spot in the nine cells the first
        // spot of the map is the answer.
        const gap = Math.hypot(spot.x - x, spot.y - y) + 3 * Math.abs(spot.z - z);
        if (gap >= nearestGap) continue;
        nearest = spot;
        nearestGap = gap;
      }
    }
    return nearest;
  }

  /** Walking distance from every spot to the goal. */
  distancesTo(goal: Spot): Float32Array {
    let distances = this.fields.get(goal.id);
    if (!distances) {
      distances = this.measure(goal);
      this.fields.set(goal.id, distances);
    }
    return distances;
  }

  /** The farthest point of the way to the goal that one can walk to straight away. */
  nextPoint(from: Vector, goal: Spot): Vector {
    const distances = this.distancesTo(goal);
    let here = this.spotAt(from);
    // The first step is taken without asking `canWalk`, as it may be a jump or a drop.
    let next: Vector = here === goal ? goal : this.stepFrom(here, distances);
    here = next as Spot;
    // Looks up to eight steps further and keeps the last one before the straight line fails.
    for (let ahead = 0; ahead < 8 && here !== goal; ahead++) {
      here = this.stepFrom(here, distances);
      if (!this.arena.canWalk(from, here)) break;
      next = here;
    }
    return next;
  }

  /**
   * Filled by `findWays` while the constructor runs. Field initialisers run before the
   * constructor's body, so the array is there in time.
   */
  private readonly waysFrom: Way[][] = [];

  private stepFrom(spot: Spot, distances: Float32Array): Spot {
    let best = spot;
    let bestDistance = Infinity;
    // Picks the neighbour with the least cost to it plus distance from it. Where no neighbour
    // reaches the goal, all sums are infinite and the spot itself comes back.
    for (const { to, cost } of this.waysFrom[spot.id]!) {
      const distance = distances[to]! + cost;
      if (distance >= bestDistance) continue;
      best = this.spots[to]!;
      bestDistance = distance;
    }
    return best;
  }

  private isCrate(cell: number, z: number): boolean {
    const { plan } = this.arena.map.ground;
    const column = cell % this.planColumns;
    const row = Math.floor(cell / this.planColumns);
    // A crate mark counts just for heights within 250 of its own floor, so it does not close a
    // storey farther above or below.
    return plan.floors.some((floor) => '+%'.includes(floor.rows[row]![column]!) && Math.abs(z - floor.z) < 250);
  }

  private findWays(): Way[][] {
    const waysTo = this.spots.map((): Way[] => []);
    for (const [cell, spots] of this.spotByCell) {
      const column = cell % this.planColumns;
      for (const spot of spots) {
        const ways: Way[] = [];
        for (const [dx, dy] of around) {
          // Without this check a step off the side would land in the neighbouring row. Rows beyond
          // the plan need none: their cells are not in the map.
          if (column + dx < 0 || column + dx >= this.planColumns) continue;
          for (const next of this.spotByCell.get(cell + dy * this.planColumns + dx) ?? []) {
            const climb = this.climbBetween(spot, next);
            if (!(climb.rise <= jumpHeight && climb.drop <= dropHeight)) continue;
            const isJump = climb.rise > stepHeight;
            // A diagonal could cut a corner, so it must be walkable as well.
            if (dx && dy && !this.arena.canWalk(spot, next)) continue;
            // A jump between spots 64 apart costs 64 + 150 = 214, so a detour of three such steps,
            // 192, wins.
            const cost = Math.hypot(next.x - spot.x, next.y - spot.y) + (isJump ? jumpCost : 0);
            ways.push({ to: next.id, cost });
            // The same way, filed under its end. Ways can be one-way: a drop of 100 is allowed,
            // the climb back is not.
            waysTo[next.id]!.push({ to: spot.id, cost });
          }
        }
        this.waysFrom[spot.id] = ways;
      }
    }
    return waysTo;
  }

  /** The highest single rise and fall on the straight line; infinite through a wall. */
  private climbBetween(from: Spot, to: Spot) {
    let { z } = from;
    let rise = 0;
    let drop = 0;
    const steps = 2 * this.arena.map.ground.perPlanCell;
    for (let i = 1; i <= steps; i++) {
      const x = from.x + ((to.x - from.x) * i) / steps;
      const y = from.y + ((to.y - from.y) * i) / steps;
      const ground = this.arena.groundAt(x, y, z);
      // `ledgeAt` is asked where there is no ground or it lies too deep.
      const height = Number.isNaN(ground) || ground < z - dropHeight ? this.arena.ledgeAt(x, y, z) : ground;
      if (Number.isNaN(height)) return { rise: Infinity, drop: Infinity };
      // Compares neighbouring samples, not the ends: six rises of 15 count as 15, not 90.
      rise = Math.max(rise, height - z);
      drop = Math.max(drop, z - height);
      z = height;
    }
    // Ending at another height means the line ran onto a different storey, so the two spots are
    // not linked.
    return Math.abs(z - to.z) < 1 ? { rise, drop } : { rise: Infinity, drop: Infinity };
  }

  private measure(goal: Spot): Float32Array {
    const distances = new Float32Array(this.spots.length).fill(Infinity);
    distances[goal.id] = 0;
    // Ways cost at least a cell: whole cells of distance make good enough buckets.
    const { cellSize } = this.arena.map.ground.plan;
    // Works outwards from the goal, against the direction of the ways. Bucket i holds spots whose
    // distance, in cells, rounds down to i; the list grows while it is being walked.
    const buckets: number[][] = [[goal.id]];
    for (let i = 0; i < buckets.length; i++) {
      for (const id of buckets[i] ?? []) {
        // An outdated entry: the spot was queued here, then found a shorter way and was dealt with
        // in an earlier bucket.
        if (Math.floor(distances[id]! / cellSize) < i) continue;
        for (const { to, cost } of this.waysTo[id]!) {
          const distance = distances[id]! + cost;
          if (distance >= distances[to]!) continue;
          distances[to] = distance;
          (buckets[Math.floor(distance / cellSize)] ??= []).push(to);
        }
      }
    }
    return distances;
  }
}

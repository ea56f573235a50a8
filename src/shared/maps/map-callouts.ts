import { noRegion } from './callout-topology.ts';
import { type NavGrid, nearestWalkableSlot, slotAt } from './nav-grid.ts';

export type LabelledRegion = { label: string; centerX: number | null; centerY: number | null };

const fallbackRings = 4;
/** Above the tolerance of other look-ups: smokes and flashes often burst well above the ground. */
const fallbackTolerance = 400;
const nearDistance = 1000;

/** Turns world points into the names that players call them by. */
export class MapCallouts {
  readonly membership: Uint8Array;
  readonly regions: readonly LabelledRegion[];
  private readonly grid: NavGrid;

  constructor(grid: NavGrid, membership: Uint8Array, regions: readonly LabelledRegion[]) {
    this.grid = grid;
    this.membership = membership;
    this.regions = regions;
  }

  /** `fallback` also looks around the point, for things that don't stand on the ground. */
  labelAt(x: number, y: number, z: number, fallback = false): string | null {
    return (
      this.labelForSlot(slotAt(this.grid, x, y, z)) ??
      (fallback
        ? this.labelForSlot(nearestWalkableSlot(this.grid, x, y, z, fallbackRings, fallbackTolerance))
        : null) ??
      this.nearLabel(x, y)
    );
  }

  labelForSlot(slot: number): string | null {
    const region = this.membership[slot] ?? noRegion;
    return this.regions[region]?.label ?? null;
  }

  /** Plain data, from which a reader without map files can label points by their nearest centre. */
  serialize() {
    return {
      membership: this.membership,
      labels: this.regions.map((region) => region.label),
      centers: this.regions.map(({ centerX, centerY }) =>
        centerX === null || centerY === null ? null : ([centerX, centerY] as const),
      ),
    };
  }

  private nearLabel(x: number, y: number): string | null {
    let nearest: string | null = null;
    let nearestDistance = nearDistance;
    for (const { label, centerX, centerY } of this.regions) {
      if (centerX === null || centerY === null) continue;
      const distance = Math.hypot(x - centerX, y - centerY);
      if (distance >= nearestDistance) continue;
      nearest = label;
      nearestDistance = distance;
    }
    return nearest && `near ${nearest}`;
  }
}

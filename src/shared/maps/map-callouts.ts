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
  private readonly centers: { centerX: number; centerY: number; nearLabel: string }[];

  constructor(grid: NavGrid, membership: Uint8Array, regions: readonly LabelledRegion[]) {
    this.grid = grid;
    this.membership = membership;
    this.regions = regions;
    this.centers = regions.flatMap(({ label, centerX, centerY }) =>
      centerX === null || centerY === null ? [] : [{ centerX, centerY, nearLabel: `near ${label}` }],
    );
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
    let nearestSquared = nearDistance ** 2;
    for (const { centerX, centerY, nearLabel } of this.centers) {
      const squared = (x - centerX) ** 2 + (y - centerY) ** 2;
      if (squared >= nearestSquared) continue;
      nearest = nearLabel;
      nearestSquared = squared;
    }
    return nearest;
  }
}

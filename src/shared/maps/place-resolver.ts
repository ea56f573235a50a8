import { type CalloutRegion, countAssigned, noRegion } from './callout-topology.ts';
import { type NavGrid, nearestWalkableSlot, slotAt, walkableFlag } from './nav-grid.ts';

export type SiteLetter = 'A' | 'B';

/** Marks a token whose region is the nearest one, not the slot's own. */
const attributedBit = 128;

/** Turns world points into one-byte region tokens and bombsites, for indexes over many matches. */
export class PlaceResolver {
  readonly nav: NavGrid;
  readonly membership: Uint8Array;
  /** For a walkable slot without a region, the nearest region on foot. */
  readonly filled: Uint8Array;
  readonly regionIds: string[];
  private readonly siteA: Site;
  private readonly siteB: Site;

  /** Null when the files don't fit together or the map has more regions than a token can name. */
  static create(nav: NavGrid, membership: Uint8Array, regions: readonly CalloutRegion[]): PlaceResolver | null {
    const fits = regions.length > 0 && regions.length < attributedBit && membership.length === nav.slotCount;
    return fits ? new PlaceResolver(nav, membership, regions) : null;
  }

  private constructor(nav: NavGrid, membership: Uint8Array, regions: readonly CalloutRegion[]) {
    this.nav = nav;
    this.membership = membership;
    this.filled = nearestRegions(nav, membership);
    this.regionIds = regions.map((region) => region.id);
    this.siteA = findSite(regions, 'bombsite-a');
    this.siteB = findSite(regions, 'bombsite-b');
  }

  /** A region index; with `attributedBit` the nearest region's; 255 for none. */
  tokenAt(x: number, y: number, z: number): number {
    let slot = slotAt(this.nav, x, y, z);
    if (slot < 0) slot = nearestWalkableSlot(this.nav, x, y, z);
    if (slot < 0) return noRegion;
    const own = this.membership[slot]!;
    if (own !== noRegion) return own;
    const nearest = this.filled[slot]!;
    return nearest === noRegion ? noRegion : nearest | attributedBit;
  }

  siteAt(x: number, y: number, z: number): SiteLetter | null {
    const token = this.tokenAt(x, y, z);
    if (token !== noRegion) {
      const region = token & ~attributedBit;
      if (region === this.siteA.index) return 'A';
      if (region === this.siteB.index) return 'B';
    }
    const { center: a } = this.siteA;
    const { center: b } = this.siteB;
    if (!a || !b) return null;
    return Math.hypot(x - a.x, y - a.y) <= Math.hypot(x - b.x, y - b.y) ? 'A' : 'B';
  }

  /** The share of walkable ground without a region. */
  unassignedShare(): number {
    const { walkable, assigned } = countAssigned(this.membership, this.nav.slotFlags);
    return walkable && (walkable - assigned) / walkable;
  }
}

type Site = { index: number; center: { x: number; y: number } | null };

function findSite(regions: readonly CalloutRegion[], id: string): Site {
  const index = regions.findIndex((region) => region.id === id);
  const { centerX = null, centerY = null } = regions[index] ?? {};
  return { index, center: centerX === null || centerY === null ? null : { x: centerX, y: centerY } };
}

/** Lets regions grow over the grid's edges, a step at a time, until every slot that leads to one has one. */
function nearestRegions(nav: NavGrid, membership: Uint8Array): Uint8Array {
  const filled = membership.slice();
  let open: number[] = [];
  filled.forEach((region, slot) => {
    if (region === noRegion && nav.slotFlags[slot]! & walkableFlag) open.push(slot);
  });
  for (let found = -1; found !== 0;) {
    const reached: [slot: number, region: number][] = [];
    open = open.filter((slot) => {
      const region = cheapestNeighbour(nav, filled, slot);
      if (region !== noRegion) reached.push([slot, region]);
      return region === noRegion;
    });
    for (const [slot, region] of reached) filled[slot] = region;
    found = reached.length;
  }
  // Only what had no region of its own is attributed.
  return filled.map((region, slot) => (membership[slot] === noRegion ? region : noRegion));
}

function cheapestNeighbour(nav: NavGrid, regions: Uint8Array, slot: number): number {
  let region = noRegion;
  let cheapest = Infinity;
  for (let edge = nav.adjOffset[slot]!; edge < nav.adjOffset[slot + 1]!; edge++) {
    const target = regions[nav.adjTarget[edge]!] ?? noRegion;
    if (target === noRegion || nav.adjCost[edge]! >= cheapest) continue;
    region = target;
    cheapest = nav.adjCost[edge]!;
  }
  return region;
}

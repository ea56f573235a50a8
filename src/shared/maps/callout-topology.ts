import { type MapFacts, topologyFormat } from './map-facts.ts';
import { type NavGrid, walkableFlag } from './nav-grid.ts';
import { placeNamesByMap } from './place-names.ts';
import { radarCalibrationOf, worldToRadar } from './radar-calibration.ts';

export type RegionName = {
  /** Unique within the map: `bombsite-a`, `ctspawn`. */
  id: string;
  /** May stand twice on one map. */
  label: string;
  /** The game's own name of the place; a community region's is its label. */
  sourceName: string;
  sourceKind: 'game' | 'community';
  /** Off where analysis would only count people waiting. */
  analyze: boolean;
};

export type CalloutRegion = RegionName & {
  slotCount: number;
  centerX: number | null;
  centerY: number | null;
  /** The floor on which it lies; null when it spans both, or isn't on the map. */
  level: number | null;
};

export type CalloutTopology = Omit<MapFacts, 'regions' | 'sites' | 'gates'> & {
  regions: CalloutRegion[];
  aliases: Readonly<Record<string, string>>;
};

/** A region as it lies on the radar picture. */
export type TacticalRegion = RegionName & { slots: number; radarX: number; radarY: number };

/** What the callout bytes mean where a slot has no region. */
export const noRegion = 255;

const notAnalyzed = new Set(['tspawn', 'ctspawn', 'a-site-back']);

const idOfGamePlace = (name: string) => name.replace(/([a-z])([A-Z])/g, '$1-$2').toLowerCase();

/** A map's regions in the order of their callout bytes; none for a map without a table. */
export function regionNamesOf(map: string): RegionName[] {
  if (!Object.hasOwn(placeNamesByMap, map)) return [];
  const { game, community } = placeNamesByMap[map]!;
  const named = (id: string, label: string, sourceName: string, sourceKind: RegionName['sourceKind']) => ({
    id,
    label,
    sourceName,
    sourceKind,
    analyze: !notAnalyzed.has(id),
  });
  return [
    ...Object.entries(game).map(([name, label]) => named(idOfGamePlace(name), label, name, 'game')),
    ...Object.entries(community).map(([id, label]) => named(id, label, label, 'community')),
  ];
}

/** The label shown for a place name from the game or from players; a region's own label wins over an alias. */
export function labelOfPlace(map: string, name: string): string | undefined {
  const regions = regionNamesOf(map);
  if (regions.some((region) => region.label === name)) return name;
  const aliases = placeNamesByMap[map]?.aliases ?? {};
  if (Object.hasOwn(aliases, name)) return aliases[name];
  return regions.find((region) => region.sourceName === name)?.label;
}

export function calloutTopologyOf(facts: MapFacts): CalloutTopology | null {
  const { format, map, nav, diagnostics } = facts;
  const names = regionNamesOf(map);
  if (!names.length) return null;
  const regions = names.map((region) => {
    const { slotCount = 0, center, level = null } = facts.regions[region.id] ?? {};
    return { ...region, slotCount, centerX: center?.[0] ?? null, centerY: center?.[1] ?? null, level };
  });
  return { format, map, nav, diagnostics, regions, aliases: placeNamesByMap[map]!.aliases };
}

export function tacticalRegionsOf({ map, regions }: CalloutTopology): TacticalRegion[] {
  const calibration = radarCalibrationOf(map);
  if (!calibration) return [];
  return regions.map(({ slotCount, centerX, centerY, level: _level, ...name }) => ({
    ...name,
    slots: slotCount,
    radarX: centerX === null ? 0 : worldToRadar(calibration, centerX, 0).x,
    radarY: centerY === null ? 0 : worldToRadar(calibration, 0, centerY).y,
  }));
}

export type CheckedTopology = {
  regions: TacticalRegion[];
  slotRegionIndex: Uint8Array;
  regionSlotCounts: number[];
  walkableSlotCount: number;
  assignedWalkableSlotCount: number;
  coverage: number;
};

type GridFacts = Pick<NavGrid, 'slotCount' | 'gridWorld'> &
  Partial<Pick<NavGrid, 'formatVersion' | 'fhfChecksum' | 'slotFlags'>>;

/** The map's regions with their slots, or null when grid, membership and facts weren't built together. */
export function checkCalloutTopology(
  map: string,
  topology: CalloutTopology | null,
  grid: GridFacts,
  membership: Uint8Array,
): CheckedTopology | null {
  if (!topology) return null;
  const { nav, regions } = topology;
  const tactical = tacticalRegionsOf(topology);
  const fits =
    tactical.length > 0 &&
    topology.format === topologyFormat &&
    topology.map === map &&
    regions.length <= 254 &&
    grid.slotCount === nav.slotCount &&
    membership.length === nav.slotCount &&
    Math.abs(grid.gridWorld - nav.gridWorld) <= 0.0001 &&
    (grid.formatVersion ?? nav.formatVersion) === nav.formatVersion &&
    (grid.fhfChecksum ?? nav.fhfChecksum) === nav.fhfChecksum;
  if (!fits) return null;

  const { walkable, assigned } = countAssigned(membership, grid.slotFlags);
  return {
    regions: tactical,
    slotRegionIndex: membership,
    regionSlotCounts: regions.map((region) => region.slotCount),
    walkableSlotCount: walkable,
    assignedWalkableSlotCount: assigned,
    coverage: walkable && assigned / walkable,
  };
}

/** Walkable slots, and those of them that have a region; without flags every slot counts. */
export function countAssigned(membership: Uint8Array, slotFlags?: Uint8Array) {
  let walkable = 0;
  let assigned = 0;
  membership.forEach((region, slot) => {
    if (slotFlags && !(slotFlags[slot]! & walkableFlag)) return;
    walkable++;
    if (region !== noRegion) assigned++;
  });
  return { walkable, assigned };
}

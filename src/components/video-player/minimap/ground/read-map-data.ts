import type { WindowMapFiles } from '../../../../node/services/mapcontrol/map-files.ts';
import {
  calloutTopologyOf,
  type CalloutTopology,
  checkCalloutTopology,
  type TacticalRegion,
  tacticalRegionsOf,
} from '../../../../shared/maps/callout-topology.ts';
import { MapCallouts } from '../../../../shared/maps/map-callouts.ts';
import type { MapFacts } from '../../../../shared/maps/map-facts.ts';
import { parseNavGrid } from '../../../../shared/maps/nav-grid-file.ts';
import type { NavGrid } from '../../../../shared/maps/nav-grid.ts';

/** A map's named ground. */
export type MapPlaces = {
  grid: NavGrid;
  membership: Uint8Array;
  topology: CalloutTopology;
  /** In the order of the membership's region numbers. */
  regions: TacticalRegion[];
  callouts: MapCallouts;
};

/** What the window knows of a map; a map without files has nothing but its name. */
export type MapData = {
  grid?: NavGrid;
  places?: MapPlaces;
  facts?: MapFacts;
  /** The address of each floor's radar picture, where there is one. */
  radars: (string | undefined)[];
};

export function readMapData(map: string, { nav, callouts, facts, radars }: WindowMapFiles): MapData {
  const grid = nav ? readGrid(map, nav) : undefined;
  return {
    grid,
    facts: facts ?? undefined,
    places: grid && callouts && facts ? readPlaces(map, grid, callouts, facts) : undefined,
    radars: radars.map((png) =>
      png ? URL.createObjectURL(new Blob([png as BlobPart], { type: 'image/png' })) : undefined,
    ),
  };
}

function readGrid(map: string, bytes: Uint8Array): NavGrid | undefined {
  try {
    return parseNavGrid(bytes);
  } catch (error) {
    console.warn(`[mapcontrol] ${map} has no places:`, error);
    return undefined;
  }
}

function readPlaces(map: string, grid: NavGrid, membership: Uint8Array, facts: MapFacts): MapPlaces | undefined {
  const topology = calloutTopologyOf(facts);
  if (!topology || !checkCalloutTopology(map, topology, grid, membership)) return undefined;
  return {
    grid,
    membership,
    topology,
    regions: tacticalRegionsOf(topology),
    callouts: new MapCallouts(grid, membership, topology.regions),
  };
}

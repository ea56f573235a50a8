import { existsSync, readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { messageOf } from '../../../shared/error-message.ts';
import { type CalloutTopology, calloutTopologyOf } from '../../../shared/maps/callout-topology.ts';
import { MapCallouts } from '../../../shared/maps/map-callouts.ts';
import { type MapFacts, parseMapFacts } from '../../../shared/maps/map-facts.ts';
import { isSafeMapName } from '../../../shared/maps/map-names.ts';
import { parseNavGrid } from '../../../shared/maps/nav-grid-file.ts';
import type { NavGrid } from '../../../shared/maps/nav-grid.ts';
import { PlaceResolver } from '../../../shared/maps/place-resolver.ts';
import { radarCalibrationOf } from '../../../shared/maps/radar-calibration.ts';

export type MapFilesNeeds = {
  /** Searched in this order: the user's own map files, then the shipped ones. */
  folders: readonly string[];
  /** Hears of a file that is there but can't be used. */
  log(message: string): void;
};

type Folders = { profileMaps: string; scriptFolder: string; resourcesFolder?: string };

/** Where map files lie: the user's own, then those that ship with the app. */
export function mapFolders({ profileMaps, scriptFolder, resourcesFolder }: Folders): string[] {
  const shipped = join(scriptFolder, '..', '..', 'assets', 'maps', 'geometry');
  // Child programs can't read inside the packed archive: a copy outside it wins.
  const unpacked = shipped.replace(/app\.asar(?=[\\/])/, 'app.asar.unpacked');
  const beside = resourcesFolder && join(resourcesFolder, 'assets', 'maps', 'geometry');
  return [...new Set([profileMaps, unpacked, shipped, ...(beside ? [beside] : [])])];
}

/** A map's files as the window reads them; null for what isn't there. */
export type WindowMapFiles = {
  nav: Uint8Array | null;
  callouts: Uint8Array | null;
  facts: MapFacts | null;
  /** One picture a floor, the main one first. */
  radars: (Uint8Array | null)[];
};

/**
 * What each map's files say. Every file is read once, when first asked for; a missing or damaged one
 * is null from then on, and whoever asked goes without places.
 */
export class MapFiles {
  private readonly needs: MapFilesNeeds;
  private readonly known = new Map<string, unknown>();

  constructor(needs: MapFilesNeeds) {
    this.needs = needs;
  }

  /** The path of `<map>.<suffix>`, such as `nav12.bin`. */
  resolveMapAsset(map: string, suffix: string): string | null {
    if (!isSafeMapName(map)) return null;
    const paths = this.needs.folders.map((folder) => join(folder, `${map}.${suffix}`));
    return paths.find((path) => existsSync(path)) ?? null;
  }

  loadNavGrid(map: string): NavGrid | null {
    return this.read(map, 'nav12.bin', parseNavGrid);
  }

  loadCalloutMembership(map: string): Uint8Array | null {
    return this.read(map, 'callouts.bin', (bytes) => bytes);
  }

  loadFacts(map: string): MapFacts | null {
    return this.read(map, 'map.json', (bytes) => parseMapFacts(bytes.toString()));
  }

  loadTopology(map: string): CalloutTopology | null {
    return this.once(`${map} topology`, () => {
      const facts = this.loadFacts(map);
      return facts && facts.map === map ? calloutTopologyOf(facts) : null;
    });
  }

  loadCallouts(map: string): MapCallouts | null {
    const { grid, membership, topology } = this.loadPlaces(map);
    const fits = grid && membership && topology && membership.length === grid.slotCount;
    return fits ? new MapCallouts(grid, membership, topology.regions) : null;
  }

  loadPlaceResolver(map: string): PlaceResolver | null {
    return this.once(`${map} resolver`, () => {
      const { grid, membership, topology } = this.loadPlaces(map);
      return grid && membership && topology && PlaceResolver.create(grid, membership, topology.regions);
    });
  }

  /** The window keeps what it reads, so nothing is remembered here. */
  async readForWindow(map: string): Promise<WindowMapFiles> {
    const read = async (name: string, suffix: string) => {
      const path = this.resolveMapAsset(name, suffix);
      return path ? readFile(path).catch(() => null) : null;
    };
    const images = radarCalibrationOf(map)?.levels.map(({ image }) => image) ?? [];
    const [nav, callouts, ...radars] = await Promise.all([
      read(map, 'nav12.bin'),
      read(map, 'callouts.bin'),
      ...images.map((image) => read(image, 'radar.png')),
    ]);
    return { nav: nav ?? null, callouts: callouts ?? null, facts: this.loadFacts(map), radars };
  }

  private loadPlaces(map: string) {
    return {
      grid: this.loadNavGrid(map),
      membership: this.loadCalloutMembership(map),
      topology: this.loadTopology(map),
    };
  }

  private read<T>(map: string, suffix: string, parse: (bytes: Buffer) => T): T | null {
    return this.once(`${map}.${suffix}`, () => {
      const path = this.resolveMapAsset(map, suffix);
      if (!path) return null;
      try {
        return parse(readFileSync(path));
      } catch (error) {
        this.needs.log(`[mapcontrol] can't use ${path}: ${messageOf(error)}`);
        return null;
      }
    });
  }

  private once<T>(key: string, load: () => T): T {
    if (!this.known.has(key)) this.known.set(key, load());
    return this.known.get(key) as T;
  }
}

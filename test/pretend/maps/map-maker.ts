import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { crc32 } from 'node:zlib';
import type { MapFacts } from '../../../src/shared/maps/map-facts.ts';
import { parseNavGrid } from '../../../src/shared/maps/nav-grid-file.ts';
import type { NavGrid } from '../../../src/shared/maps/nav-grid.ts';
import { radarCalibrationOf } from '../../../src/shared/maps/radar-calibration.ts';
import { factsOfGrid } from './ground-facts.ts';
import { gridOfGround } from './ground-grid.ts';
import { encodeGroundMesh } from './ground-mesh.ts';
import { type Ground, layGround } from './ground.ts';
import { encodeNavGrid } from './nav-grid-writer.ts';
import { parsePlan } from './plan.ts';
import { encodePng } from './png.ts';
import { drawRadar } from './radar-picture.ts';

/** The made-up maps that stand in for the game's: one floor, and two. */
export const pretendMaps = ['de_mirage', 'de_nuke'] as const;
export type PretendMap = (typeof pretendMaps)[number];

export const planOf = (map: PretendMap) => readFileSync(join(import.meta.dirname, 'plans', `${map}.txt`), 'utf8');

/** A map built from a text plan (see `Plan`), with all that its files say. */
export type MadeMap = {
  name: string;
  ground: Ground;
  grid: NavGrid;
  membership: Uint8Array;
  facts: MapFacts;
  navFile: Uint8Array;
};

export function makeMap(planText: string): MadeMap {
  const ground = layGround(parsePlan(planText));
  const { grid: data, membership } = gridOfGround(ground, crc32(planText));
  const navFile = encodeNavGrid(data);
  const grid = parseNavGrid(navFile);
  return { name: ground.plan.map, ground, grid, membership, facts: factsOfGrid(ground, grid, membership), navFile };
}

/**
 * Writes every file the app reads of a map: grid, places, facts, walls and radar pictures.
 * `pictures: false` leaves out the radar, which takes most of the time.
 */
export function writeMapFiles(folder: string, made: MadeMap, { pictures = true } = {}) {
  const { name, ground, grid, membership, facts, navFile } = made;
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, `${name}.nav12.bin`), navFile);
  writeFileSync(join(folder, `${name}.callouts.bin`), membership);
  writeFileSync(join(folder, `${name}.map.json`), JSON.stringify(facts));
  writeFileSync(join(folder, `${name}.geo.bin`), encodeGroundMesh(ground));
  const calibration = radarCalibrationOf(name);
  if (!pictures || !calibration) return;
  for (const [level, { image }] of calibration.levels.entries()) {
    writeFileSync(join(folder, `${image}.radar.png`), encodePng(drawRadar(grid, calibration, level)));
  }
}

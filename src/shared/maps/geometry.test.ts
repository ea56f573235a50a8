/*
 * Checks the pure map helpers against small worked cases: names for display and for paths, the
 * conversion between world and radar coordinates, floor levels, the wording of compound places and
 * polygon arithmetic. The radar case runs once for each entry of `boardMaps`, so a map added there
 * needs a calibration as well.
 */
import { expect, test } from 'vitest';
import { boardMaps, isSafeMapName, mapDisplayName } from './map-names.ts';
import { type PartOperation, placeExpression, pointInPolygon, polygonArea } from './place-geometry.ts';
import { levelOfHeight, radarCalibrationOf, radarToWorld, worldToRadar } from './radar-calibration.ts';

// The last name is also a property that plain objects inherit: a look-up without `Object.hasOwn`
// would find a function there.
test.each([
  ['de_cbble', 'Cobblestone'],
  ['workshop/3070212801/DE_CBBLE', 'Cobblestone'],
  ['de_dust2', 'Dust 2'],
  ['de_mirage', 'Mirage'],
  ['cs_office', 'Office'],
  ['constructor', 'Constructor'],
])('%s is shown as %s', (name, shown) => expect(mapDisplayName(name)).toBe(shown));

test.each([
  ['de_dust2', true],
  ['../secrets', false],
  ['de_mirage/x', false],
  ['de_mirage\n', false],
  ['', false],
])('%j may become part of a path: %s', (name, safe) => expect(isSafeMapName(name)).toBe(safe));

test.each(boardMaps)('%s: the radar picture and the world agree', (map) => {
  const calibration = radarCalibrationOf(map)!;
  const { posX, posY, scale } = calibration;
  expect(worldToRadar(calibration, posX, posY)).toEqual({ x: 0, y: 0 });
  // One radar pixel covers `scale` world units, and y falls in the world while it grows on the
  // picture. Dividing by the scale may round, hence the loose comparison.
  const corner = worldToRadar(calibration, posX + 1024 * scale, posY - 1024 * scale);
  expect(corner.x).toBeCloseTo(1024);
  expect(corner.y).toBeCloseTo(1024);
  expect(radarToWorld(calibration, { x: 10, y: 20 })).toEqual({ x: posX + 10 * scale, y: posY - 20 * scale });
});

test.each([
  ['de_nuke', -495, 1],
  ['de_nuke', -494, 0],
  ['de_mirage', -5000, 0],
] as const)('%s at height %i is level %i', (map, z, level) => {
  expect(levelOfHeight(radarCalibrationOf(map)!, z)).toBe(level);
});

test.each<{ phrases: string[]; operations: (PartOperation | undefined)[]; text: string }>([
  { phrases: [], operations: [], text: 'nowhere' },
  { phrases: ['A'], operations: ['subtract'], text: 'A' },
  { phrases: ['A', 'B'], operations: [], text: 'A or B' },
  { phrases: ['A', 'B', 'C'], operations: ['add', 'subtract', 'intersect'], text: 'A but not B within C' },
])('a compound place reads "$text"', ({ phrases, operations, text }) => {
  expect(placeExpression(phrases, operations)).toBe(text);
});

test('polygons', () => {
  const triangle = [
    [0, 0],
    [4, 0],
    [0, 3],
  ] as const;
  expect(polygonArea(triangle)).toBe(6);
  expect(polygonArea(triangle.slice(1))).toBe(0);
  expect(pointInPolygon(triangle, 1, 1)).toBe(true);
  // Within the triangle's bounding box but beyond its slanted edge, which crosses y = 2 at x =
  // 1.33.
  expect(pointInPolygon(triangle, 3, 2)).toBe(false);
  expect(pointInPolygon(triangle, -1, 1)).toBe(false);
  expect(pointInPolygon([], 0, 0)).toBe(false);
});

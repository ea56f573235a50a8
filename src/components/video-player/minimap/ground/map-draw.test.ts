/*
 * Checks two places on different floors: which floor holds their rectangles, where a rectangle
 * lies, and which place a world point finds.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { radarCalibrationOf } from '../../../../shared/maps/radar-calibration.ts';
import { type PlaceSet, placeFloors } from './map-draw.ts';

afterEach(() => vi.unstubAllGlobals());

/**
 * Records the rectangles, since a real path can't be read back.
 */
class RecordedPath {
  readonly areas: number[][] = [];
  rect(...area: number[]) {
    this.areas.push(area);
  }
  moveTo() {}
  lineTo() {}
}

test('places are drawn on their own floor only, and found there again', () => {
  vi.stubGlobal('Path2D', RecordedPath);
  const calibration = radarCalibrationOf('de_nuke')!;
  const places: PlaceSet = {
    cellU: 100,
    places: [
      { index: 0, floor: 0, cells: [1, 2, 2, 2] },
      { index: 1, floor: 1, cells: [-1, -3] },
    ],
  };
  const { floors, regionAt } = placeFloors(places, calibration);
  const areasOf = (level: number, place: number) => (floors[level]!.fills[place] as unknown as RecordedPath).areas;
  expect([areasOf(0, 0).length, areasOf(1, 0).length, areasOf(0, 1).length, areasOf(1, 1).length]).toEqual([
    1, 0, 0, 1,
  ]);
  // Cells (1, 2) and (2, 2) form one run, so one rectangle: from x 100 to 300, with its upper edge
  // at y 300.
  const [left, top, width] = areasOf(0, 0)[0]!;
  expect([left, top]).toEqual([
    (100 - calibration.posX) / calibration.scale,
    (calibration.posY - 300) / calibration.scale,
  ]);
  expect(width).toBeCloseTo(200 / calibration.scale + 0.5);
  // World (-50, -250) is in cell (-1, -3), as floor rounds downwards below zero too; (350, 250) is
  // in column 3, which no place has.
  expect([regionAt(0, 250, 250), regionAt(1, 250, 250), regionAt(1, -50, -250), regionAt(0, 350, 250)]).toEqual([
    0, -1, 1, -1,
  ]);
});

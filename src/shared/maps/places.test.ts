/*
 * Checks how points, slots and place names become labels, tokens and sites. The first two groups
 * put a hand-written membership on a one-row corridor, where a byte is a position in the region
 * list and 255 means no region. The tests between them and the last group read the real name
 * tables, and that group checks when facts, grid and membership fit together.
 */
import { describe, expect, test } from 'vitest';
import { encodeNavGrid } from '../../../test/pretend/maps/nav-grid-writer.ts';
import {
  type CalloutRegion,
  calloutTopologyOf,
  checkCalloutTopology,
  labelOfPlace,
  regionNamesOf,
  tacticalRegionsOf,
} from './callout-topology.ts';
import { MapCallouts } from './map-callouts.ts';
import { type MapFacts, topologyFormat } from './map-facts.ts';
import { parseNavGrid } from './nav-grid-file.ts';
import { placeNamesByMap } from './place-names.ts';
import { PlaceResolver } from './place-resolver.ts';

/** A row of cells 100 units wide, one slot each at height 0, joined both ways. */
function corridor(length: number) {
  const ends = Array.from({ length }, (_, i) => [i - 1, i + 1].filter((n) => n >= 0 && n < length));
  // Grows while `adjOffset` is built, so `adjType` and `adjGate` must come after it in the
  // literal, or they would be empty. For 4 cells the offsets run 0, 1, 3, 5, 6 and leave 6 edges.
  let edges = 0;
  return parseNavGrid(
    encodeNavGrid({
      formatVersion: 3,
      fhfChecksum: 5,
      gridWorld: 100,
      gridWidth: length,
      gridHeight: 1,
      originX: 0,
      originY: 100,
      slotCell: Uint32Array.from(ends.keys()),
      slotZ: new Float32Array(length),
      slotFlags: new Uint8Array(length).fill(1),
      slotArea: new Uint32Array(length),
      slotSite: new Uint8Array(length),
      cellIx: Uint16Array.from(ends.keys()),
      cellIy: new Uint16Array(length),
      adjOffset: Uint32Array.from([0, ...ends.map((targets) => (edges += targets.length))]),
      adjTarget: Uint32Array.from(ends.flat()),
      adjCost: Uint16Array.from(ends.flat(), () => 100),
      adjType: new Uint8Array(edges),
      adjGate: new Uint8Array(edges),
    }),
  );
}

/**
 * The default `centerY` is the middle of the corridor's row, so tests vary x alone. A null
 * `centerX` is enough to leave a region without a centre.
 */
const region = (id: string, centerX: number | null, centerY: number | null = 50): CalloutRegion => ({
  id,
  label: id.toUpperCase(),
  sourceName: id,
  sourceKind: 'game',
  analyze: true,
  slotCount: 1,
  centerX,
  centerY,
  level: 0,
});

describe('labels', () => {
  // Slots: left, none, none, right. Then empty air up to a far third centre.
  const callouts = new MapCallouts(corridor(4), Uint8Array.of(0, 255, 255, 1), [
    region('left', 50),
    region('right', 350),
    region('unplaced', null),
  ]);
  // Slots without a region go by the centres at 50 and 350: x 250 is 200 and 100 away, x 200 is
  // 150 from both. The limit itself is too far: 1350 is exactly 1000 from the right centre, 1349
  // is 999.
  test.each([
    { name: 'inside a region', at: [50, 50, 0], label: 'LEFT' },
    { name: 'near the nearest centre', at: [250, 50, 0], label: 'near RIGHT' },
    { name: 'the first of two equally near centres', at: [200, 50, 0], label: 'near LEFT' },
    { name: 'high above the ground, without the search around', at: [350, 50, 300], label: 'near RIGHT' },
    { name: 'high above the ground', at: [350, 50, 300], fallback: true, label: 'RIGHT' },
    { name: 'a thousand units away', at: [1350, 50, 0], label: null },
    { name: 'a little less', at: [1349, 50, 0], label: 'near RIGHT' },
  ])('$name: $label', ({ at: [x, y, z], fallback, label }) => {
    expect(callouts.labelAt(x!, y!, z!, fallback)).toBe(label);
  });

  // -1 and 4 lie just outside the four slots; 1 is a real slot whose byte is 255.
  test.each([-1, 1, 4])('slot %i has none', (slot) => expect(callouts.labelForSlot(slot)).toBeNull());

  test('go as plain data', () => {
    // Labels and centres keep the order of the region list, because the membership bytes index it.
    // A region without a centre holds its position with null.
    expect(callouts.serialize()).toEqual({
      membership: Uint8Array.of(0, 255, 255, 1),
      labels: ['LEFT', 'RIGHT', 'UNPLACED'],
      centers: [[50, 50], [350, 50], null],
    });
  });
});

describe('tokens', () => {
  const regions = [region('bombsite-b', 850), region('long', 450), region('bombsite-a', 50)];
  const membership = Uint8Array.of(2, 255, 255, 255, 1, 255, 255, 255, 0);
  const places = PlaceResolver.create(corridor(9), membership, regions)!;

  // Adding 128 marks a point near a region but not in it: x 150 falls in slot 1, which has none,
  // 100 from the centre of region 2, hence 130. The site is the nearer bombsite; x 450 is 400 from
  // both and goes to A, though B comes first in the list.
  test.each([
    { x: 50, token: 2, site: 'A' },
    { x: 150, token: 128 + 2, site: 'A' },
    { x: 450, token: 1, site: 'A' },
    { x: 550, token: 128 + 1, site: 'B' },
    { x: 850, token: 0, site: 'B' },
    // Beyond the search around the point only the centres tell.
    { x: 5000, token: 255, site: 'B' },
  ])('at $x: token $token, site $site', ({ x, token, site }) => {
    expect(places.tokenAt(x, 50, 0)).toBe(token);
    expect(places.siteAt(x, 50, 0)).toBe(site);
  });

  test('tell how much of the map has no place', () => expect(places.unassignedShare()).toBeCloseTo(6 / 9));

  // With 128 regions the last position is 127, and its near token, 128 + 127, would equal 255, the
  // token for no place.
  test.each([
    { name: 'a membership cut short', bytes: membership.subarray(1), list: regions },
    { name: 'no regions', bytes: membership, list: [] },
    { name: '128 regions', bytes: membership, list: Array.from({ length: 128 }, () => region('x', 0)) },
  ])('need fitting files: $name', ({ bytes, list }) => {
    expect(PlaceResolver.create(corridor(9), bytes, list)).toBeNull();
  });
});

// Plain objects inherit `constructor`, so a lookup by bare key would find something that isn't a
// map.
test.each([
  ['de_ancient', 31],
  ['de_anubis', 38],
  ['de_cache', 44],
  ['de_cbble', 18],
  ['de_dust2', 43],
  ['de_inferno', 45],
  ['de_mirage', 38],
  ['de_nuke', 37],
  ['de_overpass', 33],
  ['de_train', 0],
  ['constructor', 0],
])('%s has %i regions, each with its own id', (map, count) => {
  expect(new Set(regionNamesOf(map).map(({ id }) => id)).size).toBe(count);
});

test('every alias leads to a label of its map', () => {
  for (const [map, { aliases }] of Object.entries(placeNamesByMap)) {
    const labels = new Set(regionNamesOf(map).map(({ label }) => label));
    for (const [name, label] of Object.entries(aliases)) expect(labels, `${map}: ${name}`).toContain(label);
  }
});

test.each([
  { map: 'de_mirage', name: 'Scaffolding', label: 'Balcony' },
  { map: 'de_mirage', name: 'SnipersNest', label: 'Window' },
  { map: 'de_anubis', name: 'Alley', label: 'Alley' },
  { map: 'de_mirage', name: 'Moon', label: undefined },
])('$map knows $name as $label', ({ map, name, label }) => expect(labelOfPlace(map, name)).toBe(label));

describe('topology', () => {
  const facts: MapFacts = {
    format: topologyFormat,
    map: 'de_mirage',
    nav: { formatVersion: 3, fhfChecksum: 5, gridWorld: 12, slotCount: 3 },
    diagnostics: { walkableSlots: 3, assignedSlots: 2, coverage: 2 / 3, overlapSlots: 0 },
    regions: { apartments: { slotCount: 2, center: [-2230, 713], level: 0 } },
    sites: [],
    gates: [],
  };
  const topology = calloutTopologyOf(facts)!;
  const grid = { slotCount: 3, gridWorld: 12, formatVersion: 3, fhfChecksum: 5 };
  const membership = Uint8Array.of(255, 1, 1);

  test('places regions on the radar', () => {
    // `bombsite-a` is missing from the facts yet keeps its position, with zeros. For `apartments`
    // the radar gives (-2230 + 3230) / 5 = 200 and (1713 - 713) / 5 = 200.
    const [site, apartments] = tacticalRegionsOf(topology);
    expect(site).toMatchObject({ id: 'bombsite-a', label: 'A Site', slots: 0, radarX: 0, radarY: 0 });
    expect(apartments).toMatchObject({ id: 'apartments', slots: 2, radarX: 200, radarY: 200 });
  });

  test('counts the ground with a region', () => {
    // Slot 2 has a region but can't be walked on, so it counts on neither side: slots 0 and 1 give
    // 1 of 2, whatever share the facts state.
    const checked = checkCalloutTopology(
      'de_mirage',
      topology,
      { ...grid, slotFlags: Uint8Array.of(1, 1, 0) },
      membership,
    );
    expect(checked).toMatchObject({ walkableSlotCount: 2, assignedWalkableSlotCount: 1, coverage: 0.5 });
  });

  // Cell sizes may differ by a rounding error: 0.00005 passes, 0.001 doesn't. Version and checksum
  // are compared only where the grid has them.
  test.each([
    { name: 'fitting files', fits: true },
    { name: 'a grid without version and checksum', grid: { slotCount: 3, gridWorld: 12 }, fits: true },
    { name: 'a rounded cell size', grid: { ...grid, gridWorld: 12.00005 }, fits: true },
    { name: 'another cell size', grid: { ...grid, gridWorld: 12.001 }, fits: false },
    { name: 'another checksum', grid: { ...grid, fhfChecksum: 6 }, fits: false },
    { name: 'a membership of another length', bytes: new Uint8Array(4), fits: false },
    { name: 'another map', map: 'de_nuke', fits: false },
  ])('$name: $fits', ({ map = 'de_mirage', grid: tested = grid, bytes = membership, fits }) => {
    expect(checkCalloutTopology(map, topology, tested, bytes) !== null).toBe(fits);
  });
});

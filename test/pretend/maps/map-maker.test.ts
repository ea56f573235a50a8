/*
 * Checks the made-up maps through the same grid, membership and facts that their files are written
 * from. For each map, callouts at random points are compared with the letters of the plan, and the
 * edges are followed to see that no region is cut off. A last test feeds in broken plans and
 * expects a message that names the mistake. The map is built once per `describe` and shared by its
 * tests, so they must not change it.
 */
import { describe, expect, test } from 'vitest';
import { regionNamesOf } from '../../../src/shared/maps/callout-topology.ts';
import { MapCallouts } from '../../../src/shared/maps/map-callouts.ts';
import { type NavGrid, slotAt } from '../../../src/shared/maps/nav-grid.ts';
import { seededRandom } from '../random.ts';
import { makeMap, planOf, pretendMaps } from './map-maker.ts';

/** Slots from which one can walk, jump and fall to a slot (`back`), or which it leads to. */
function connected(grid: NavGrid, start: number, back: boolean): Set<number> {
  // With `back` the edges are turned around, so the same walk finds the slots that lead to
  // `start`.
  const links = Array.from({ length: grid.slotCount }, (): number[] => []);
  for (let slot = 0; slot < grid.slotCount; slot++) {
    for (let edge = grid.adjOffset[slot]!; edge < grid.adjOffset[slot + 1]!; edge++) {
      const target = grid.adjTarget[edge]!;
      if (back) links[target]!.push(slot);
      else links[slot]!.push(target);
    }
  }
  const reached = new Set([start]);
  // A Set also visits what is added during the loop, so this ends when no new slot turns up.
  for (const slot of reached) for (const next of links[slot]!) reached.add(next);
  return reached;
}

describe.each(pretendMaps)('%s', (map) => {
  const made = makeMap(planOf(map));
  const { grid, membership, facts } = made;
  const { plan } = made.ground;

  test('labels ten thousand random points as its plan does', () => {
    const labels = new Map(regionNamesOf(map).map(({ id, label }) => [id, label]));
    const regions = regionNamesOf(map).map(({ id, label }) => ({
      label,
      centerX: facts.regions[id]!.center?.[0] ?? null,
      centerY: facts.regions[id]!.center?.[1] ?? null,
    }));
    const callouts = new MapCallouts(grid, membership, regions);
    // A fixed seed gives the same points on each run, so a failure can be repeated.
    const random = seededRandom(7);
    const wrong: string[] = [];
    // The count rises for points that can be judged. Walls and symbols have no letter, and a slope
    // has no single height in the plan, so these are drawn again.
    for (let tested = 0; tested < 10_000;) {
      const floor = plan.floors[Math.floor(random() * plan.floors.length)]!;
      const column = random() * floor.rows[0]!.length;
      const row = random() * floor.rows.length;
      const cell = plan.letters.get(floor.rows[Math.floor(row)]![Math.floor(column)]!);
      if (!cell || cell.height === 'slope') continue;
      tested++;
      const x = plan.left + column * plan.cellSize;
      const y = plan.top - row * plan.cellSize;
      // Anywhere between the feet and the eyes of a player.
      const label = callouts.labelAt(x, y, floor.z + cell.height + random() * 64);
      if (label !== labels.get(cell.region)) wrong.push(`${label} for ${cell.region} at ${column}, ${row}`);
    }
    // Comparing the whole list shows every wrong point at once, not just the first.
    expect(wrong).toEqual([]);
  });

  test('can be played: every place can be reached from the spawn, and left again', () => {
    // The centre of a region is the middle of one of its slots, so a slot can be looked up there.
    // The facts give no height for it, so the floors are tried in turn; -1 means that none has
    // ground there.
    const standsOn = (region: string) => {
      const [x, y] = facts.regions[region]!.center!;
      const level = plan.floors.map(({ z }) => slotAt(grid, x, y, z)).find((slot) => slot >= 0);
      return level ?? -1;
    };
    const spawn = standsOn('tspawn');
    const reached = connected(grid, spawn, false);
    // Both ways are needed because edges may go one way: one can drop from a ledge that is too
    // high to jump back on.
    const leading = connected(grid, spawn, true);
    const places = regionNamesOf(map).filter(({ id }) => facts.regions[id]!.slotCount > 0);
    const cutOff = places.filter(({ id }) => {
      // `membership` stores the place of a region in this list, not its id.
      const index = regionNamesOf(map).findIndex((region) => region.id === id);
      const slots = [...membership.keys()].filter((slot) => membership[slot] === index);
      // A single slot must pass both checks. One that can be reached and another that leads back
      // would not show that a player gets out again.
      return !slots.some((slot) => reached.has(slot) && leading.has(slot));
    });
    expect(cutOff.map(({ id }) => id)).toEqual([]);
    // Without these counts a map with hardly any regions or doors would pass too.
    expect(places.length).toBeGreaterThan(20);
    expect(facts.sites.map(({ letter }) => letter)).toEqual(['A', 'B']);
    expect(facts.gates.length).toBeGreaterThan(0);
  });
});

// Each plan has one mistake: no full heading, a third row of two cells, and a region that the map
// does not have.
test('a plan says what is wrong with it', () => {
  const head = 'map de_mirage  cell 72  height 200  at 0 0';
  expect(() => makeMap('map de_mirage')).toThrow('A plan begins with');
  expect(() => makeMap(`${head}\nt tspawn\nfloor 0\n###\n#t#\n##`)).toThrow('row 3 has 2 cells, not 3');
  expect(() => makeMap(`${head}\nt moon\nfloor 0\n###\n#t#\n###`)).toThrow('no region "moon"');
});

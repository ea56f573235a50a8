/*
 * Checks what can be told about the bomb at a given tick: where a dropped item lies, who carries
 * the bomb or whether it is planted, how far a plant or defuse has come, and whether its player
 * broke it off. Small builders supply events and item traces with shared defaults, so that each
 * case states only what matters to it. The last group feeds the progress found by one function
 * into the next, together with the player rows once they are split by player.
 */
import { describe, expect, test } from 'vitest';
import type { BombEvent, DroppedItem } from '../records/artifact.ts';
import { bombProgressAt, bombProgressInterrupted, bombStateAt, droppedItemPositionAt } from './bomb.ts';
import { splitPlayerSeries } from './player-series.ts';

/**
 * `more` is spread last, so it can also replace a default with null. The shared player `p` lets a
 * begin and its ending belong together unless a case says otherwise.
 */
const event = (kind: BombEvent['kind'], tick: number, more: Partial<BombEvent> = {}): BombEvent => ({
  kind,
  tick,
  round: 1,
  playerSteamId: 'p',
  ...more,
});

/**
 * The trace moves 40 units along x while it falls from 50 to 0 within 20 ticks, so tick 110 must
 * give x 20 and z 25. Passing `samples` would replace the whole trace, not add to it.
 */
const item = (more: Partial<DroppedItem> = {}): DroppedItem => ({
  entityId: 5,
  entityIndex: 5,
  className: 'CC4',
  itemDefIndex: 49,
  round: 1,
  dropTick: 100,
  endTick: 200,
  endReason: 'picked_up',
  dropperSteamId: 'p',
  originalOwnerSteamId: 'p',
  pickedUpBySteamId: 'q',
  originalTeam: 2,
  clipAmmo: null,
  reserveAmmo: null,
  wasActiveWeapon: true,
  samples: [
    { tick: 100, position: { x: 0, y: 0, z: 50 } },
    { tick: 120, position: { x: 40, y: 0, z: 0 } },
  ],
  ...more,
});

// The item exists from its drop tick on. Between samples its place is interpolated, and after the
// last one it stays put, hence 40 at tick 199. A pickup ends it at `endTick` itself, while the end
// of the demo still shows it on that tick and hides it one later.
test.each<{ tick: number; endReason?: DroppedItem['endReason']; x: number | null }>([
  { tick: 99, x: null },
  { tick: 100, x: 0 },
  { tick: 110, x: 20 },
  { tick: 199, x: 40 },
  { tick: 200, x: null },
  { tick: 200, endReason: 'demo_end', x: 40 },
  { tick: 201, endReason: 'demo_end', x: null },
])('an item lies at $x at tick $tick ($endReason)', ({ tick, x, endReason = 'picked_up' }) => {
  // A missing position becomes null to match the table, while an x of 0 stays 0 because `??`
  // replaces only null and undefined.
  expect(droppedItemPositionAt(item({ endReason }), tick)?.x ?? null).toBe(x);
});

describe('the bomb', () => {
  // These coordinates differ from those of the item's trace, so a result shows which source it
  // came from. The id 5 ties the drop to the item of that `entityId`.
  const drop = event('dropped', 100, { x: 1, y: 2, droppedItemId: 5 });
  const nothing = { carrierSteamId: null, dropped: null, droppedItemId: null, planted: false };
  test.each([
    { name: 'nobody has it yet', events: [event('pickup', 10)], tick: 9, state: nothing },
    { name: 'is carried', events: [event('pickup', 10)], tick: 10, state: { carrierSteamId: 'p' } },
    {
      name: 'lies where it rolled',
      events: [event('pickup', 10), drop],
      items: [item()],
      tick: 110,
      state: { dropped: { x: 20, y: 0, z: 25 }, droppedItemId: 5 },
    },
    {
      name: 'lies where it was dropped when no trace tells more',
      events: [drop],
      tick: 110,
      state: { dropped: { x: 1, y: 2, z: 0 }, droppedItemId: 5 },
    },
    {
      name: 'was picked up without an event',
      events: [drop],
      items: [item()],
      tick: 200,
      state: { ...nothing, droppedItemId: 5 },
    },
    {
      name: 'was picked up by somebody the event leaves out',
      // An older item of the same entity number is not the one.
      events: [drop, event('pickup', 200, { playerSteamId: null })],
      items: [item({ dropTick: 10, pickedUpBySteamId: 'x' }), item()],
      tick: 200,
      state: { ...nothing, carrierSteamId: 'q' },
    },
    {
      name: 'was never reported, but its trace is there',
      events: [],
      items: [item({ className: 'CAK47', itemDefIndex: 7 }), item({ entityId: 6 })],
      tick: 150,
      state: { dropped: { x: 40, y: 0, z: 0 }, droppedItemId: 6 },
    },
    {
      name: 'is planted',
      events: [event('pickup', 10), event('planted', 50)],
      tick: 60,
      state: { ...nothing, planted: true },
    },
  ])('$name', ({ events, items, tick, state }) => {
    // Compares just the fields that a case names. Spreading `nothing` into the state makes a case
    // check all four, so that a leftover carrier or position fails it.
    expect(bombStateAt(events, tick, items)).toMatchObject(state);
  });
});

// The fraction is the ticks since the begin divided by the expected length: 16 of 32 for the plant
// at tick 116, 25 of 50 with a kit. A known success replaces that length with the real one, so a
// defuse from 100 to 180 is half done at 140. A plant without an ending stays full past tick 132,
// up to 136, and is gone at 137.
describe('plant and defuse', () => {
  const at = { x: 10, y: 20, z: 30 };
  const begin = event('plant_begin', 100, at);
  // At 10 ticks a second a plant takes 32, a defuse 100 or 50.
  test.each([
    { name: 'on its way', events: [begin], tick: 116, progress: { kind: 'plant', fraction: 0.5, completed: false } },
    {
      name: 'over its real time, once it is known to succeed',
      events: [event('defuse_begin', 100, at), event('defused', 180)],
      tick: 140,
      progress: { kind: 'defuse', fraction: 0.5, completed: true },
    },
    {
      name: 'faster with a kit',
      events: [event('defuse_begin', 100, { ...at, haskit: true })],
      tick: 125,
      progress: { fraction: 0.5 },
    },
    {
      name: 'not finished by somebody else',
      events: [begin, event('planted', 130, { playerSteamId: 'other' })],
      tick: 116,
      progress: { completed: false },
    },
    { name: 'full a while after its time', events: [begin], tick: 136, progress: { fraction: 1 } },
    { name: 'forgotten soon after', events: [begin], tick: 137, progress: null },
    { name: 'given up', events: [begin, event('plant_abort', 110)], tick: 111, progress: null },
    { name: 'without a position', events: [event('plant_begin', 100)], tick: 110, progress: null },
  ])('$name', ({ events, tick, progress }) => {
    const found = bombProgressAt(events, tick, 10);
    if (progress) expect(found).toMatchObject(progress);
    else expect(found).toBeNull();
  });

  const players = [{ steamId: 'p', name: 'p', teamNum: 2 }];
  // Only the middle row, at tick 108, varies. By tick 116 the player is back at the start and
  // alive, so a case interrupts only if that row in between is taken into account.
  const rows = (x: number, alive: number) => ({
    tick: [100, 108, 116],
    playerIdx: [0, 0, 0],
    x: [10, x, 10],
    y: [20, 20, 20],
    z: [30, 30, 30],
    yaw: [0, 0, 0],
    health: [100, 100, 100],
    alive: [1, alive, 1],
  });
  const shotAt = (tick: number) => ({ tick: [tick], playerIdx: [0], x: [0], y: [0], z: [0], yaw: [0], weaponIdx: [0] });
  // The begin lies at x 10, so 49 is 39 units away and still allowed, while 51 is 41 away and too
  // far. A death counts from its row at 108 on, not yet at 107. A shot on the asked tick 112
  // counts, one on the begin tick 100 doesn't.
  test.each([
    { name: 'standing still', ticks: rows(49, 1), interrupted: false },
    { name: 'walking off', ticks: rows(51, 1), interrupted: true },
    { name: 'dying', ticks: rows(10, 0), interrupted: true },
    { name: 'dying later', ticks: rows(10, 0), tick: 107, interrupted: false },
    { name: 'firing', ticks: rows(10, 1), shots: shotAt(112), interrupted: true },
    { name: 'having fired as it began', ticks: rows(10, 1), shots: shotAt(100), interrupted: false },
  ])('$name interrupts: $interrupted', ({ ticks, shots, tick = 112, interrupted }) => {
    // Never null here: ticks 107 and 112 both fall within the 32 ticks of the plant that begins at
    // 100.
    const progress = bombProgressAt([begin], tick, 10)!;
    expect(bombProgressInterrupted(progress, splitPlayerSeries({ players, ticks }), { players, shots }, tick)).toBe(
      interrupted,
    );
  });
});

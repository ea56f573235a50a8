/*
 * Works out from a round's bomb events who holds the bomb or where it lies at a tick, and how far
 * a plant or defuse has come. bombStateAt replays the events up to the tick, then refines a drop
 * with the sampled path of the matching item. bombProgressAt finds the open attempt, and
 * bombProgressInterrupted checks such an attempt against the player's rows and shots. Events have
 * to come in tick order, since both replays stop at the first one past the tick.
 */
import { defuseSeconds, defuseWithKitSeconds, plantSeconds } from '../game-constants.ts';
import type { ArtifactRoundSlice, BombEvent, DroppedItem } from '../records/artifact.ts';
import type { Vector } from '../records/basics.ts';
import { lastRowAt, type PlayerSeries } from './player-series.ts';

export type BombState = {
  carrierSteamId: string | null;
  dropped: Vector | null;
  droppedItemId: number | null;
  planted: boolean;
};

/** A plant or defuse under way. */
export type BombProgress = Vector & {
  kind: 'plant' | 'defuse';
  /** 0 to 1. */
  fraction: number;
  beginTick: number;
  /** It will succeed. */
  completed: boolean;
  playerSteamId: string | null;
};

const bombItemDefIndex = 49;
export const isBomb = ({ className, itemDefIndex }: DroppedItem) =>
  itemDefIndex === bombItemDefIndex || /c4$/i.test(className);

/** Where an item lies at a tick; null before it fell and once it is gone. */
export function droppedItemPositionAt(item: DroppedItem, tick: number): Vector | null {
  const { dropTick, endTick, endReason, samples } = item;
  // At endTick itself the item is already gone, unless only the demo ended there.
  if (tick < dropTick || tick > endTick || (tick === endTick && endReason !== 'demo_end')) return null;
  // Samples have to rise in tick. With samples at 100 and 110, tick 105 finds after = 1 and lies
  // halfway; before the first sample or past the last, the nearest one's position holds.
  const after = samples.findIndex((sample) => sample.tick > tick);
  const from = samples[after < 0 ? samples.length - 1 : Math.max(0, after - 1)]!;
  const to = samples[Math.max(0, after)]!;
  if (after <= 0) return { ...from.position };
  const share = (tick - from.tick) / Math.max(1, to.tick - from.tick);
  const between = (a: number, b: number) => a + (b - a) * share;
  return {
    x: between(from.position.x, to.position.x),
    y: between(from.position.y, to.position.y),
    z: between(from.position.z, to.position.z),
  };
}

type Drop = { tick: number; itemId: number | null; position: Vector | null };

/** Entity numbers are used again: the item is the one that fell nearest to the event. */
function itemOfDrop({ tick, itemId }: Drop, items: readonly DroppedItem[]): DroppedItem | undefined {
  let found: DroppedItem | undefined;
  for (const item of items) {
    if (item.entityId !== itemId) continue;
    if (!found || Math.abs(item.dropTick - tick) < Math.abs(found.dropTick - tick)) found = item;
  }
  return found;
}

const hasPosition = (event: BombEvent): event is BombEvent & { x: number } => typeof event.x === 'number';
const positionOf = ({ x, y = 0, z = 0 }: BombEvent & { x: number }): Vector => ({ x, y, z });

/**
 * A drop without coordinates keeps the place of the drop before it, unless a pickup or plant came
 * between.
 */
const dropOf = (event: BombEvent, earlier: Drop | null): Drop => ({
  tick: event.tick,
  itemId: event.droppedItemId ?? null,
  position: hasPosition(event) ? positionOf(event) : (earlier?.position ?? null),
});

export function bombStateAt(
  events: readonly BombEvent[],
  tick: number,
  droppedItems: readonly DroppedItem[] = [],
): BombState {
  let carrierSteamId: string | null = null;
  let drop: Drop | null = null;
  let planted = false;
  for (const event of events) {
    if (event.tick > tick) break;
    if (event.kind === 'pickup') {
      // Some recordings don't say who picked the bomb up, but the item's own trace does.
      carrierSteamId = event.playerSteamId ?? (drop && itemOfDrop(drop, droppedItems)?.pickedUpBySteamId) ?? null;
      // Cleared only after the lookup above, which needs the drop to find its item.
      drop = null;
    } else if (event.kind === 'dropped') {
      carrierSteamId = null;
      drop = dropOf(event, drop);
    } else if (event.kind === 'planted') {
      carrierSteamId = null;
      drop = null;
      planted = true;
    }
  }
  const state = { carrierSteamId, dropped: drop?.position ?? null, droppedItemId: drop?.itemId ?? null, planted };
  if (carrierSteamId || planted) return state;

  const known = drop && itemOfDrop(drop, droppedItems);
  if (known) {
    // Without a sampled position the event's own place stands in, for example just before the
    // item's dropTick; once the item is gone, no place is given.
    const gone = tick >= known.endTick && known.endReason !== 'demo_end';
    return { ...state, dropped: droppedItemPositionAt(known, tick) ?? (gone ? null : state.dropped) };
  }
  // No item matches a drop event, so the first bomb lying somewhere at this tick counts.
  for (const item of droppedItems) {
    const dropped = isBomb(item) ? droppedItemPositionAt(item, tick) : null;
    if (dropped) return { ...state, dropped, droppedItemId: item.entityId };
  }
  return state;
}

const endsAttempt = new Set<BombEvent['kind']>(['planted', 'defused', 'plant_abort', 'defuse_abort', 'exploded']);

export function bombProgressAt(events: readonly BombEvent[], tick: number, tickrate: number): BombProgress | null {
  let begin: BombEvent | undefined;
  for (const event of events) {
    if (event.tick > tick) break;
    if (event.kind === 'plant_begin' || event.kind === 'defuse_begin') begin = event;
    else if (endsAttempt.has(event.kind)) begin = undefined;
  }
  if (!begin || !hasPosition(begin)) return null;
  const { tick: beginTick, playerSteamId, haskit } = begin;
  const kind = begin.kind === 'plant_begin' ? 'plant' : 'defuse';
  const seconds = kind === 'plant' ? plantSeconds : haskit ? defuseWithKitSeconds : defuseSeconds;
  const nominalTicks = seconds * tickrate;

  // The search may reach past the asked tick, so a running attempt already knows its end. With 200
  // nominal ticks, a matching end counts up to 240 ticks after the beginning; a player id missing
  // on either side matches.
  const completion = events.find(
    (event) =>
      event.kind === (kind === 'plant' ? 'planted' : 'defused') &&
      event.tick >= beginTick &&
      event.tick <= beginTick + 1.2 * nominalTicks &&
      (!event.playerSteamId || !playerSteamId || event.playerSteamId === playerSteamId),
  );
  // Nothing completed it, so with 200 nominal ticks it is dropped after 230.
  if (!completion && tick - beginTick > 1.15 * nominalTicks) return null;
  // A completed attempt runs on its real length: begun at 1000 and completed at 1200, it stands at
  // 0.5 at tick 1100. The minimum of 1 prevents a division by zero.
  const ticks = completion ? Math.max(1, completion.tick - beginTick) : nominalTicks;
  return {
    ...positionOf(begin),
    kind,
    fraction: Math.min(1, (tick - beginTick) / ticks),
    beginTick,
    completed: completion !== undefined,
    playerSteamId,
  };
}

/** How far, in world units, a player may stand from where the attempt began. */
const reach = 40;

/** No recording says that an attempt was given up: the player died, walked off or fired. */
export function bombProgressInterrupted(
  { completed, playerSteamId, beginTick, x, y }: BombProgress,
  allSeries: readonly PlayerSeries[],
  { players, shots }: Pick<ArtifactRoundSlice, 'players' | 'shots'>,
  tick: number,
): boolean {
  if (completed || !playerSteamId) return false;
  const series = allSeries.find(({ steamId }) => steamId === playerSteamId);
  if (series) {
    const end = lastRowAt(series.ticks, tick);
    // Looks at the rows since the beginning, not just the current one, so a player who left and
    // came back still counts as interrupted. Height plays no part in the distance.
    for (let row = lastRowAt(series.ticks, beginTick) + 1; row <= end; row++) {
      if (series.alive[row] !== 1 || Math.hypot(series.x[row]! - x, series.y[row]! - y) > reach) return true;
    }
  }
  if (!shots) return false;
  const player = players.findIndex(({ steamId }) => steamId === playerSteamId);
  for (let shot = lastRowAt(shots.tick, beginTick) + 1; shot <= lastRowAt(shots.tick, tick); shot++) {
    if (shots.playerIdx[shot] === player) return true;
  }
  return false;
}

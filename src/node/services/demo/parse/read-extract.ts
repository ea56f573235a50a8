/*
 * Reads what the extractor wrote into typed tables and refuses it at the first value that breaks a
 * rule. `readExtract` parses, then `validateExtract` walks the lists and the row tables; the
 * checkers throw through `check`, so an extract that is returned has passed them. The small
 * predicates take `unknown` and convert nothing. Ticks are the common thread: a dropped item, fire
 * or smoke must have a valid span, and its samples, patches or frames are measured against it.
 */
import { readFileSync } from 'node:fs';
import type { MatchExtract, PlayerRowBlock } from '../../../../../native/tolvanex-demo-entities/match-extract.ts';
import type { Column, ShotTable } from '../../../../shared/records/artifact.ts';
import type { TickSpan } from '../../../../shared/records/basics.ts';
import type { ColumnText } from '../artifact/column-text.ts';
import { parseWithTables } from '../artifact/table-json.ts';

/** The columns that are looked into; the others go into the artifact as they are. */
const readColumns = ['tick', 'roster', 'isScoped', 'zoomLvl'] as const;
type ReadColumn = (typeof readColumns)[number];
/**
 * True for a column that is kept as text: `ticks.yaw` is, `ticks.tick` and `povTicks.yaw` are not.
 * `RowBlock` states the same split in types, so the two have to change together.
 */
const isPassedOn = (table: string, column: string) =>
  (table === 'ticks' || table === 'fightTicks') && !readColumns.some((name) => name === column);

export type RowBlock<Passed = ColumnText> = Record<ReadColumn, Column> &
  Record<Exclude<keyof PlayerRowBlock, ReadColumn>, Passed>;

/** What the extractor wrote, with its tables in typed arrays. */
export type Extract = Omit<MatchExtract, 'ticks' | 'fightTicks' | 'povTicks' | 'shots'> & {
  ticks: RowBlock;
  fightTicks: RowBlock;
  povTicks?: RowBlock<Column>;
  shots: Required<ShotTable>;
};

/**
 * Drives both the parsing and the row checks: a name added here is required of the file unless
 * `validateExtract` lets it be absent, as it does `povTicks`.
 */
const rowBlockNames = ['ticks', 'fightTicks', 'povTicks'] as const;

type Fields = Record<string, unknown>;

/**
 * The cast hides a forgotten name from the compiler: a column that isn't listed here is not
 * compared in length.
 */
const rowColumns = (
  'tick roster x y z yaw pitch duck alive health isScoped zoomLvl weapon ' +
  'punchPitch punchYaw viewPunchPitch viewPunchYaw flinchPitch flinchYaw'
).split(' ') as (keyof RowBlock)[];

const endReasons = ['picked_up', 'removed', 'demo_end'];

/**
 * `asserts condition` lets the lines after a call use the narrowed type, as `samples.length` does
 * once `Array.isArray` has been checked.
 */
function check(condition: boolean, error: string): asserts condition {
  if (!condition) throw new Error(error);
}

const isObject = (value: unknown): value is Fields => typeof value === 'object' && value !== null;
const isText = (value: unknown) => typeof value === 'string' && value.length > 0;
/**
 * Whole and not below `from`. It also serves for a door's state and an item's index.
 */
const isTick = (value: unknown, from = 0) => Number.isInteger(value) && (value as number) >= from;
/**
 * `undefined` fails, so the field has to be there even when it holds nothing.
 */
const isWholeOrNull = (value: unknown) => value === null || Number.isInteger(value);
const isVector = (value: unknown) => isObject(value) && ['x', 'y', 'z'].every((axis) => Number.isFinite(value[axis]));
const areTicks = (value: unknown) => Array.isArray(value) && value.every((tick) => isTick(tick));

/**
 * An empty list passes, a missing one doesn't. The same message covers an entry that is no object.
 */
function listOf(value: unknown, name: string): Fields[] {
  check(Array.isArray(value) && value.every(isObject), `replay entity extractor ${name} result must be an array`);
  return value as Fields[];
}

/** Whether the ticks never fall and lie in the span. */
function areWithin(entries: readonly Fields[], { startTick, endTick }: TickSpan): boolean {
  // Starting at `startTick` lets one comparison serve for the lower bound and the order: in a span
  // of 1 to 9, ticks 1, 4, 4, 9 pass, while 1, 5, 4 stops at the last. An empty list passes, so
  // callers that need an entry check the length themselves.
  let last = startTick;
  return entries.every(({ tick }) => {
    const isNext = isTick(tick, last) && (tick as number) <= endTick;
    last = tick as number;
    return isNext;
  });
}

export const readExtract = (path: string): Extract =>
  validateExtract(parseWithTables(readFileSync(path), [...rowBlockNames, 'shots'], isPassedOn));

/**
 * Another build of the extractor may have written the file: what boards and measures rely on is checked once,
 * here. Throws at the first fault.
 */
export function validateExtract(value: unknown): Extract {
  // Comes first, so that a file in another format is reported as such and not as a broken door.
  check(isObject(value) && value.format === 1, 'replay entity extractor wrote an unknown format');
  checkDoors(value.doors);
  checkProps(value.props ?? []);
  for (const item of listOf(value.droppedItems, 'dropped item')) checkDroppedItem(item);
  for (const fire of listOf(value.fireProjectiles, 'fire projectile')) checkFire(fire, 'fire projectile');
  for (const inferno of listOf(value.infernos, 'inferno')) checkInferno(inferno);
  listOf(value.smokes, 'smoke').forEach(checkSmoke);
  // The player count is the upper bound for `roster` in the tables below, so this list has to be
  // checked before them.
  const { length } = listOf(value.players, 'player');
  for (const name of rowBlockNames) {
    if (name !== 'povTicks' || value[name] !== undefined) checkRows(value[name], name, length);
  }
  // A shallow copy: the object passed in keeps its missing `props`, while readers of the result
  // can rely on a list.
  return { ...(value as Extract), props: (value as Extract).props ?? [] };
}

function checkDoors(value: unknown) {
  // `listOf` would refuse a bad entry without saying which; checked one by one below, it is named
  // by its index.
  check(Array.isArray(value), 'replay entity extractor door result must be an array');
  const keys = new Set<unknown>();
  for (const [n, door] of value.entries()) {
    check(isObject(door) && isText(door.key) && !keys.has(door.key), `door[${n}] has an invalid/duplicate key`);
    keys.add(door.key);
    const vectors = [door.closedPosition, door.closedAngles, door.mins, door.maxs];
    check(vectors.every(isVector), `door[${n}] has an invalid place or size`);
    check(door.removedTicks === undefined || areTicks(door.removedTicks), `door[${n}] has invalid removed ticks`);
    // Begins anew for each door. Equal ticks pass, and there is no upper bound, as no end tick is
    // read for a door.
    let last = 0;
    for (const [t, sample] of listOf(door.samples, 'door sample').entries()) {
      const { tick, state, locked } = sample;
      const isState = isTick(state) && (state as number) <= 3;
      check(
        isTick(tick, last) && isState && typeof locked === 'boolean',
        `door[${n}].samples[${t}] has invalid state/tick`,
      );
      check(isVector(sample.position) && isVector(sample.angles), `door[${n}].samples[${t}] has an invalid pose`);
      last = tick as number;
    }
  }
}

function checkProps(value: unknown) {
  for (const [t, prop] of listOf(value, 'prop').entries()) {
    check(isText(prop.key) && isText(prop.className), `prop[${t}] has an invalid key or class`);
    // Unlike a door's `removedTicks`, both lists are required, though either may be empty. Their
    // order isn't checked.
    const hasTicks = areTicks(prop.createdTicks) && areTicks(prop.removedTicks);
    check(isVector(prop.position) && hasTicks, `prop[${t}] has an invalid place or ticks`);
  }
}

function checkDroppedItem(item: Fields) {
  const { dropTick, endTick, samples } = item;
  // Has to stand before the span is built below, whose casts rest on it.
  check(isTick(dropTick) && isTick(endTick, dropTick as number), 'dropped item emitted invalid ticks');
  check(endReasons.includes(item.endReason as string), 'dropped item emitted invalid endReason');
  check(isText(item.className), 'dropped item emitted invalid className');
  check(
    typeof item.wasActiveWeapon === 'boolean' && Array.isArray(samples),
    'dropped item emitted invalid flags/samples',
  );
  check(samples.length > 0, 'dropped item trace has no samples');
  const span = { startTick: dropTick as number, endTick: endTick as number };
  check(areWithin(samples as Fields[], span), 'dropped item samples are outside the trace lifetime');
  check(isTick(item.itemDefIndex, 1), 'dropped item emitted invalid itemDefIndex');
  const counts = [item.originalTeam, item.clipAmmo, item.reserveAmmo];
  check(counts.every(isWholeOrNull), 'dropped item emitted invalid team or ammunition');
}

/**
 * The end may equal the start, so a span of a single tick is valid.
 */
function spanOf({ startTick, endTick }: Fields, name: string): TickSpan {
  check(isTick(startTick) && isTick(endTick, startTick as number), `${name} emitted invalid ticks`);
  return { startTick: startTick as number, endTick: endTick as number };
}

/**
 * Hands the span back, so that an inferno can hold its patches against it.
 */
function checkFire(fire: Fields, name: string): TickSpan {
  check(isVector(fire.startPosition) && isVector(fire.endPosition), `${name} emitted an invalid place`);
  return spanOf(fire, name);
}

function checkInferno(inferno: Fields) {
  const span = checkFire(inferno, 'inferno');
  for (const patch of listOf(inferno.patches, 'inferno patch')) {
    const { startTick, endTick } = spanOf(patch, 'inferno patch');
    // The start needs no upper bound of its own: it is at most the patch's end, which the next
    // check keeps within the inferno. For an inferno of 1 to 9, a patch of 3 to 9 passes and one
    // of 3 to 10 fails.
    check(startTick >= span.startTick && isVector(patch.position), 'inferno patch emitted an invalid start');
    check(endTick <= span.endTick, 'inferno patch extends beyond its entity lifetime');
  }
}

function checkSmoke(smoke: Fields, t: number) {
  const { voxelSize, frames, journal, journalTicks } = smoke;
  const hasFrames = (voxelSize === 10 || voxelSize === 20) && Array.isArray(frames) && frames.length > 0;
  check(hasFrames, `smokes[${t}] has invalid voxel size/frames`);
  const span = spanOf(smoke, 'smoke');
  check(areWithin(frames as Fields[], span), 'smoke frames are outside their trace lifetime');
  for (const { added, removed } of frames as { added: number[]; removed: number[] }[]) {
    // With `removed` [2, 5], an `added` of [1, 5] fails at the 5.
    const gone = new Set(removed);
    check(!added.some((voxel) => gone.has(voxel)), 'smoke frame cannot add and remove the same voxel');
  }
  if (journal === undefined) return;
  // These ticks come as bare numbers; wrapped into objects, they go through the same `areWithin`
  // as the frames. A journal without its ticks fails.
  const ticks = Array.isArray(journalTicks) ? journalTicks.map((tick: unknown) => ({ tick })) : undefined;
  check(
    typeof journal === 'string' && ticks !== undefined && areWithin(ticks, span),
    `smokes[${t}] has an invalid journal`,
  );
}

function checkRows(value: unknown, name: string, playerCount: number) {
  check(isObject(value), `demo extractor has no ${name}`);
  const { tick, roster } = value as RowBlock;
  // A missing column gives `undefined` and fails like a short one. Columns kept as text are
  // compared too, so their `length` has to be the number of entries.
  const isWhole = rowColumns.every((column) => (value as RowBlock)[column]?.length === tick.length);
  check(isWhole, `demo extractor ${name} columns differ in length`);
  for (let row = 0; row < roster.length; row++) {
    // `roster` is an index into the players: with ten of them, 0 to 9 are valid.
    const isKnown = roster[row]! >= 0 && roster[row]! < playerCount;
    check(isKnown, `demo extractor ${name} row references an unknown player`);
  }
}

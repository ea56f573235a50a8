/*
 * Replays a played match tick by tick into tables of columns: a coarse sample of all players,
 * every tick around fights, and the shots of guns. Rows name weapons and loadouts by their index
 * in lists that grow on first use. Bags track what each player carries; an action changes them and
 * tells whose cached details to refresh before the rows of that tick are written. The actions must
 * be sorted by tick, as a single index runs through them once.
 */
import { itemName } from '../../../native/tolvanex-demo-entities/match/item-names.ts';
import type { Artifact, TickTable } from '../../../src/shared/records/artifact.ts';
import { items } from '../demo-writer/items.ts';
import { isGun, type ItemName } from './arms.ts';
import { type Item, type MatchAction, type PlayedMatch, tickrate } from './played-match.ts';

const tickStep = 8;
/** Seconds kept at every tick before and after a shot or a hit. */
const fightLead = 2.5 * tickrate;
const fightTail = tickrate;

/** Kicks of a shot or a hit aren't played, so their columns are missing. */
type ColumnName = Exclude<keyof TickTable, `${string}${'Pitch' | 'Yaw'}`>;
type Table = Record<ColumnName, number[]>;

const tenth = (value: number) => Math.round(value * 10) / 10;
const hundredth = (value: number) => Math.round(value * 100) / 100;

/** What someone carries at the moment. */
type Bag = { items: Item[]; held: Item | undefined; score: number };

/** The tables of an artifact: where everyone was, what they held, and every shot. */
export function tablesOf(
  played: PlayedMatch,
): Pick<Artifact, 'ticks' | 'fightTicks' | 'shots' | 'weapons' | 'loadouts'> {
  const { players, actions, tracks, rounds } = played;
  const weapons: string[] = [];
  const loadouts: number[][] = [];
  // An index never changes once given, as names are only appended; push returns the new length,
  // hence the 1 less. Nothing in hand gives -1.
  const indexOf = (name: ItemName | undefined) => {
    if (!name) return -1;
    const known = itemName(items[name].itemDefIndex, items[name].cls);
    return weapons.includes(known) ? weapons.indexOf(known) : weapons.push(known) - 1;
  };
  // Loadouts are compared in the order things were taken, so 0,2 and 2,0 are two entries. An empty
  // bag gives -1.
  const loadoutOf = (bag: Bag) => {
    const loadout = bag.items.map(({ name }) => indexOf(name));
    if (!loadout.length) return -1;
    const known = loadouts.findIndex((other) => other.join() === loadout.join());
    return known < 0 ? loadouts.push(loadout) - 1 : known;
  };

  const bags = players.map((): Bag => ({ items: [], held: undefined, score: 0 }));
  const details = bags.map(() => ({ weaponIdx: -1, loadoutIdx: -1, equipValue: 0, score: 0 }));
  // Must run after each change to a bag, because rows copy these cached values and don't look into
  // the bag.
  const refresh = (player: number) => {
    const bag = bags[player]!;
    const equipValue = bag.items.reduce((sum, { name }) => sum + items[name].price, 0);
    details[player] = { weaponIdx: indexOf(bag.held?.name), loadoutIdx: loadoutOf(bag), equipValue, score: bag.score };
  };

  const ticks = emptyTable();
  const fightTicks = emptyTable();
  const shots = emptyShots();
  const fights = fightSpans(played);
  let next = 0;
  const lastTick = rounds.at(-1)!.endTick;
  for (let tick = 0; tick <= lastTick; tick++) {
    // Everything up to and including this tick is applied first, so a row shows the bag after the
    // tick's actions.
    for (; next < actions.length && actions[next]!.tick <= tick; next++) {
      const action = actions[next]!;
      for (const player of changeBags(bags, action)) refresh(player);
      if (action.kind !== 'shot' || !isGun(action.weapon)) continue;
      const track = tracks[action.player]!;
      shots.tick.push(tick);
      shots.playerIdx.push(action.player);
      for (const axis of ['x', 'y', 'z'] as const) shots[axis].push(tenth(track[axis][tick]!));
      for (const angle of ['yaw', 'pitch'] as const) shots[angle].push(hundredth(track[angle][tick]!));
      shots.weaponIdx.push(indexOf(action.weapon));
      shots.recoilIndex.push(action.recoil);
      shots.inaccuracy.push(Math.round(action.inaccuracy * 1e5) / 1e5);
    }
    // Actions before the first round still fill bags and count as shots; only the rows wait for
    // its start.
    if (tick < rounds[0]!.startTick) continue;
    for (const [player, { health }] of tracks.entries()) {
      // The coarse table goes by the tick number itself, not by the start of a round, and keeps
      // rows for the dead.
      if (tick % tickStep === 0) addRow(ticks, played, tick, player, details[player]!);
      // The tick before counts too, so the fight table gets the row in which health reaches 0, and
      // then no more until the player lives again.
      const wasAlive = health[tick]! > 0 || health[tick - 1]! > 0;
      if (fights[player]![tick] && wasAlive) addRow(fightTicks, played, tick, player, details[player]!);
    }
  }
  return { ticks, fightTicks, shots, weapons, loadouts };
}

const emptyShots = () => ({
  tick: [] as number[],
  playerIdx: [] as number[],
  x: [] as number[],
  y: [] as number[],
  z: [] as number[],
  yaw: [] as number[],
  pitch: [] as number[],
  weaponIdx: [] as number[],
  recoilIndex: [] as number[],
  inaccuracy: [] as number[],
});

const emptyTable = (): Table => ({
  tick: [],
  playerIdx: [],
  x: [],
  y: [],
  z: [],
  yaw: [],
  pitch: [],
  health: [],
  alive: [],
  armor: [],
  money: [],
  weaponIdx: [],
  defuser: [],
  helmet: [],
  loadoutIdx: [],
  scoped: [],
  duck: [],
  score: [],
  mvps: [],
  equipValue: [],
});

type Details = { weaponIdx: number; loadoutIdx: number; equipValue: number; score: number };

function addRow(table: Table, { tracks }: PlayedMatch, tick: number, player: number, details: Details) {
  const track = tracks[player]!;
  const alive = track.health[tick]! > 0 ? 1 : 0;
  const row: Record<ColumnName, number> = {
    tick,
    playerIdx: player,
    x: tenth(track.x[tick]!),
    y: tenth(track.y[tick]!),
    z: tenth(track.z[tick]!),
    yaw: hundredth(track.yaw[tick]!),
    pitch: hundredth(track.pitch[tick]!),
    health: track.health[tick]!,
    alive,
    armor: track.armor[tick]!,
    money: track.money[tick]!,
    defuser: track.kit[tick]!,
    helmet: track.helmet[tick]!,
    scoped: 0,
    duck: alive && track.duck[tick]!,
    mvps: 0,
    ...details,
  };
  // Every column gets a value for each row, so all stay equally long and one index reads a whole
  // row.
  for (const name of Object.keys(table) as ColumnName[]) table[name].push(row[name]);
}

/** Moves things from bag to bag. Answers whose changed. */
function changeBags(bags: Bag[], action: MatchAction): number[] {
  if (action.kind === 'strip') {
    // The object is made anew for each bag, so no two players share a list.
    for (const bag of bags) Object.assign(bag, { items: [], held: undefined });
    return [...bags.keys()];
  }
  if (action.kind === 'roundStart') {
    // Only the bomb leaves the bags here; everything else is carried over to the next round.
    for (const bag of bags) bag.items = bag.items.filter(({ name }) => name !== 'c4');
    return [...bags.keys()];
  }
  if (action.kind === 'restart') {
    for (const bag of bags) bag.score = 0;
    return [...bags.keys()];
  }
  // A death empties the victim's bag and adds 2 to the attacker's score, so both need a refresh.
  // Without an attacker just the victim does.
  if (action.kind === 'hurt' && action.healthAfter === 0) {
    Object.assign(bags[action.victim]!, { items: [], held: undefined });
    if (action.attacker === null) return [action.victim];
    bags[action.attacker]!.score += 2;
    return [action.victim, action.attacker];
  }
  if (!('player' in action)) return [];
  const bag = bags[action.player]!;
  // Compares the item itself and not its name, so of two equal grenades just one goes. If it was
  // in hand, the last thing left in the bag takes its place: after throwing a held flashbang from
  // knife, ak47, flashbang, the ak47 is held.
  const without = (item: Item | undefined) => {
    bag.items = bag.items.filter((own) => own !== item);
    if (bag.held === item) bag.held = bag.items.at(-1);
  };
  // Getting something doesn't put it in hand; that takes a hold action.
  if (action.kind === 'get' || action.kind === 'pickUp') bag.items.push(action.item);
  else if (action.kind === 'hold') bag.held = action.item;
  else if (action.kind === 'drop' || action.kind === 'throw') without(action.item);
  else if (action.kind === 'planted') without(bag.items.find(({ name }) => name === 'c4'));
  else return [];
  return [action.player];
}

/** By player: 1 at every tick near a fight of theirs. */
function fightSpans({ players, actions, ticks }: PlayedMatch): Uint8Array[] {
  const spans = players.map(() => new Uint8Array(ticks));
  const mark = (player: number | null, tick: number) => {
    // Marks from 2.5 seconds before to 1 second after. The start is kept at 0 or above because
    // fill counts a negative one from the end of the array; an end past the array is cut off. The
    // 1 added includes the last tick.
    if (player !== null) spans[player]!.fill(1, Math.max(0, tick - fightLead), tick + fightTail + 1);
  };
  for (const action of actions) {
    if (action.kind === 'shot' && isGun(action.weapon)) mark(action.player, action.tick);
    // A hit marks both the one hurt and the one who did it, so each has rows even if only one of
    // them fired.
    if (action.kind !== 'hurt') continue;
    mark(action.victim, action.tick);
    mark(action.attacker, action.tick);
  }
  return spans;
}

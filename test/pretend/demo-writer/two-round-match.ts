/*
 * Scripts a whole match against a `RecordedMatch` and answers with the ticks at which its key
 * moments fell. One `Play` bundle, holding the match, the note taker and the two teams, passes
 * through a knife round and two full rounds in turn. Each round moves the match on by waiting, and
 * a note stores the tick counter as it stands at that call, so changing a wait shifts the later
 * moments too. The rounds must keep their order, because the later ones look at what players still
 * have in their bags.
 */
import type { Vector } from '../../../src/shared/records/basics.ts';
import type { EventName } from './game-classes.ts';
import { arc } from './grenades-in-play.ts';
import { RecordedMatch } from './recorded-match.ts';
import type { RecordedPlayer } from './recorded-player.ts';

/** A wall of the yard, so that smoke and fire have something to lean on. */
const wallX = 180;
/**
 * A bigint, because the value lies beyond the integers that a double holds exactly, and adding an
 * index would round it. Index 1 gives 76561198000000002.
 */
const firstSteamId = 76561198000000001n;
const siteA: Vector = { x: 0, y: -1000, z: 0 };

/** Moments of the match, by tick. */
export type Moments = Record<
  | 'knifeLive'
  | 'knifeEnd'
  | 'firstBuy'
  | 'firstLive'
  | 'smokePopped'
  | 'flashPopped'
  | 'heBurst'
  | 'fireStarted'
  | 'doorOpened'
  | 'gunDropped'
  | 'gunTaken'
  | 'planted'
  | 'exploded'
  | 'firstEnd'
  | 'secondStart'
  | 'secondLive'
  | 'bombDropped'
  | 'secondPlanted'
  | 'defuseBegun'
  | 'defused',
  number
>;

export type TwoRoundMatch = { players: readonly RecordedPlayer[]; moments: Moments; lastTick: number };

/**
 * A knife round and two rounds on a bare yard, written by hand so that every kind of thing happens once:
 * T plant and win the first round, CT defuse the second.
 */
export function writeTwoRoundMatch(path: string, missingEvents?: readonly EventName[]): TwoRoundMatch {
  const match = new RecordedMatch({
    path,
    missingEvents,
    doors: [{ position: { x: 100, y: 100, z: 0 }, yaw: 90 }],
    props: [{ cls: 'CDynamicProp', position: { x: -300, y: 0, z: 40 } }],
    // Everything below z 0 is solid ground, and the wall is a slab with x strictly between 180 and
    // 220. The smoke aimed at x 100 ends 80 units from it, the molotov aimed at x 150 only 30.
    isWall: ({ x, z }) => z < 0 || (x > wallX && x < wallX + 40),
    players: Array.from({ length: 10 }, (_, i) => ({
      name: i === 9 ? 'Bot Yanni' : `Player ${i + 1}`,
      steamId: i === 9 ? '0' : String(firstSteamId + BigInt(i)),
      side: i < 5 ? ('T' as const) : ('CT' as const),
    })),
  });
  // Starts empty and fills as the rounds call `note`. The cast in the return value hides a
  // forgotten moment from the compiler, so a new name in `Moments` needs its own `note` call.
  const moments: Partial<Moments> = {};
  const note = (moment: keyof Moments) => {
    moments[moment] = match.tick;
  };
  // The split goes by position and relies on the list above giving side T to the indexes below 5.
  const play = { match, note, t: match.players.slice(0, 5), ct: match.players.slice(5) };

  match.startRound({ warmup: true });
  lineUp(play);
  match.wait(1);
  knifeRound(play);
  firstRound(play);
  secondRound(play);
  match.wait(1);
  match.finish();
  return { players: match.players, moments: moments as Moments, lastTick: match.tick - 1 };
}

type Play = {
  match: RecordedMatch;
  note: (moment: keyof Moments) => void;
  t: readonly RecordedPlayer[];
  ct: readonly RecordedPlayer[];
};

/**
 * Puts each team in a row at x -120, -60, 0, 60 and 120, clear of the wall at 180. The rows stand
 * 3000 units apart and face each other.
 */
function lineUp({ t, ct }: Play) {
  t.forEach((player, i) => player.moveTo({ x: i * 60 - 120, y: -1500, z: 0 }, { pitch: 0, yaw: 90 }));
  ct.forEach((player, i) => player.moveTo({ x: i * 60 - 120, y: 1500, z: 0 }, { pitch: 0, yaw: -90 }));
}

/** Both teams run towards the middle, swaying a little. */
const advance = (players: readonly RecordedPlayer[], unitsPerTick: number) => (tick: number) => {
  for (const player of players) {
    if (!player.isAlive) continue;
    const { x, y, z } = player.position;
    const direction = player.side === 'T' ? 1 : -1;
    // The x sway adds to the last position, but over consecutive ticks the sines sum to about 40
    // units at most, so whoever starts at x 120 stays short of the wall. The slot shifts the
    // phase, which keeps players from swaying in step.
    player.moveTo(
      { x: x + Math.sin(tick / 20 + player.slot), y: y + direction * unitsPerTick, z },
      { pitch: Math.sin(tick / 30) * 5, yaw: direction * 90 + Math.sin(tick / 25 + player.slot) * 20 },
    );
  }
};

function knifeRound(play: Play) {
  const { match, note, t, ct } = play;
  match.startRound();
  lineUp(play);
  for (const player of t) match.give(player, 'knife_t');
  for (const player of ct) match.give(player, 'knife');
  match.wait(2);
  match.goLive();
  note('knifeLive');
  match.wait(2, advance(match.players, 3));
  for (const [i, victim] of ct.entries()) {
    match.hit(t[i], victim, 'knife_t', { damage: 100 });
    match.wait(0.25);
  }
  match.endRound('T', 't_win');
  note('knifeEnd');
  match.wait(1);
  match.restart();
}

function firstRound(play: Play) {
  const { match, note, t, ct } = play;
  // Roles go by place in the team. The cast promises the compiler that four T exist; the fifth has
  // no role here.
  const [entry, thrower, planter, lurker] = t as [RecordedPlayer, RecordedPlayer, RecordedPlayer, RecordedPlayer];
  const [anchor, support] = ct as [RecordedPlayer, RecordedPlayer];
  match.startRound();
  note('firstBuy');
  lineUp(play);
  const door = match.doors[0]!;
  const vent = match.props[0]!;
  for (const player of match.players) {
    player.earn(5000);
    // Only an empty bag gets a knife, so one kept from before isn't doubled.
    if (player.bag.length === 0) match.give(player, player.side === 'T' ? 'knife_t' : 'knife');
    match.nextTick();
    match.buyArmor(player, { kit: player.side === 'CT' });
    match.buy(player, player.side === 'T' ? 'ak47' : 'm4a1');
  }
  match.give(planter, 'c4');
  match.buy(thrower, 'smokegrenade', 'flashbang', 'flashbang', 'molotov');
  match.buy(entry, 'hegrenade');
  match.wait(2);
  match.goLive();
  note('firstLive');
  match.wait(1, advance(match.players, 3));

  match.throwGrenade(thrower, 'smokegrenade', arc({ ...thrower.position, z: 60 }, { x: 100, y: -300, z: 4 }, 80));
  // 80 / 64 is 1.25 seconds, the same 80 ticks as in the arc, so both numbers must change
  // together.
  match.wait(80 / 64);
  note('smokePopped');
  match.turnDoor(door, 1, 45);
  note('doorOpened');
  match.wait(0.25);
  match.turnDoor(door, 2, 0);
  match.breakThing(entry, vent, 'prop_dynamic');

  match.throwGrenade(thrower, 'flashbang', arc({ ...thrower.position, z: 60 }, { x: 0, y: 900, z: 100 }, 60));
  // Waits one tick less than the arc's 60; `nextTick` makes up the last one after the blinding is
  // written. The HE grenade below does the same with 49 of 50.
  match.wait(59 / 64);
  note('flashPopped');
  match.writer.event('player_blind', { userid: anchor.slot, attacker: thrower.slot, blind_duration: 3.25 });
  match.writer.set(anchor.body, { m_flFlashDuration: 3.25 });
  match.nextTick();

  const crowd = { x: support.position.x + 30, y: support.position.y, z: 8 };
  match.throwGrenade(entry, 'hegrenade', arc({ ...entry.position, z: 60 }, crowd, 50));
  match.wait(49 / 64);
  note('heBurst');
  // These 42 points and the 58 of the later shot through the smoke add up to 100.
  match.hit(entry, support, 'hegrenade', { damage: 42, armorDamage: 20, hitgroup: 0 });
  match.nextTick();

  match.throwGrenade(thrower, 'molotov', arc({ ...thrower.position, z: 60 }, { x: 150, y: 200, z: 2 }, 40));
  match.wait(40 / 64);
  note('fireStarted');

  match.shoot(entry, support, { damage: 58, hitgroup: 1, throughSmoke: true });
  match.wait(0.5);
  note('gunDropped');
  const gun = match.drop(lurker, lurker.item('ak47')!);
  for (let step = 1; step <= 10; step++) {
    // The gun falls 5 units a step and reaches the ground at step 8, since 40 - 8 * 5 is 0. Steps
    // 9 and 10 only slide it on, to 40 units from the lurker.
    match.slideItem(gun, { x: lurker.position.x + step * 4, y: lurker.position.y, z: Math.max(0, 40 - step * 5) });
    match.nextTick();
  }
  match.wait(1);
  match.slideItem(gun, { ...gun.position, x: gun.position.x + 25 });
  match.wait(0.5);
  match.pickUp(entry, gun);
  note('gunTaken');
  match.wait(1, advance([planter], 3));

  planter.moveTo(siteA);
  match.bomb.beginPlant(planter);
  match.wait(3.2);
  match.bomb.plant(planter);
  note('planted');
  match.shoot(anchor, lurker, { damage: 100, hitgroup: 1 });
  match.wait(6);
  // Called by hand six seconds after the plant, so the wait above alone decides when the bomb goes
  // off.
  match.bomb.explode(planter);
  note('exploded');
  match.hit(undefined, anchor, 'planted_c4', { damage: 100, hitgroup: 0 });
  match.endRound('T', 'bomb_exploded');
  note('firstEnd');
  // The smoke runs out in the meantime.
  match.wait(5);
}

function secondRound(play: Play) {
  const { match, note, t, ct } = play;
  const carrier = t[2]!;
  const finder = t[0]!;
  const defuser = ct[1]!;
  match.startRound();
  note('secondStart');
  lineUp(play);
  // Whoever still carries something keeps it and gets no money. The defuser, who took 100 damage
  // as `support` in the first round, gets the awp here only if that emptied the bag.
  for (const player of match.players.filter(({ bag }) => bag.length === 0)) {
    player.earn(3500);
    match.give(player, player.side === 'T' ? 'knife_t' : 'knife');
    match.buy(player, player.side === 'T' ? 'glock' : 'awp');
  }
  defuser.wear({ armor: 100, kit: true });
  match.give(carrier, 'c4');
  match.wait(2);
  match.goLive();
  note('secondLive');
  match.wait(1, advance(match.players, 3));

  note('bombDropped');
  const bomb = match.drop(carrier, carrier.item('c4')!);
  match.wait(1);
  match.pickUp(finder, bomb);
  match.wait(0.5);
  finder.moveTo(siteA);
  match.bomb.beginPlant(finder);
  match.wait(1);
  // The first attempt breaks off after one second. The second one starts anew and gets the full
  // 3.2 seconds.
  match.bomb.abortPlant(finder);
  match.wait(0.5);
  match.bomb.beginPlant(finder);
  match.wait(3.2);
  match.bomb.plant(finder);
  note('secondPlanted');
  defuser.scope(1);
  match.wait(0.25);
  // All five T are shot before the defusing begins, half a second apart, which takes 2.5 seconds.
  for (const player of t) {
    match.shoot(defuser, player, { damage: 100 });
    match.wait(0.5);
  }
  defuser.scope(0);
  defuser.moveTo({ ...siteA, x: siteA.x + 30 });
  match.bomb.beginDefuse(defuser);
  note('defuseBegun');
  match.wait(5);
  match.bomb.defuse(defuser);
  note('defused');
  match.endRound('CT', 'bomb_defused');
  match.nextTick();
}

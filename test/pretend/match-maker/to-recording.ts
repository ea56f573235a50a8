/*
 * Plays a match back, tick by tick, into a `RecordedMatch` that writes to the given path. In every
 * tick the players and sliding items move first, then the due actions are performed, then armour,
 * helmet and kit are brought up to date, and last the match goes to its next tick. `Stage`
 * translates between the two worlds: players are matched by index, items by id through `carried`,
 * doors by their position in a flattened list.
 */
import { type GroundItem, RecordedMatch } from '../demo-writer/recorded-match.ts';
import type { Carried, RecordedPlayer } from '../demo-writer/recorded-player.ts';
import { Arena } from './arena.ts';
import type { Item, MatchAction, PlayedMatch } from './played-match.ts';

/** Writes the match as the game would have recorded it. */
export function writeRecordingOf(played: PlayedMatch, path: string) {
  const { map, players, actions, ticks } = played;
  const arena = new Arena(map);
  for (const { id } of map.facts.gates) arena.openDoors.add(id);
  // The doors are flattened gate by gate, leaf by leaf. `turnDoor` rebuilds that order to find a
  // door's index, so a change here has to be made there too.
  const match = new RecordedMatch({
    path,
    mapName: map.name,
    players: players.map(({ name, steamId, knifeSide }) => ({ name, steamId, side: knifeSide })),
    doors: map.facts.gates.flatMap(({ closedPoses }) =>
      closedPoses.map(({ position, angles }) => ({ position, yaw: angles.y })),
    ),
    isWall: ({ x, y, z }) => !arena.isOpen(x, y, z),
  });
  const stage = new Stage(played, match);
  // Ticks before the first `roundStart` action belong to this warmup.
  match.startRound({ warmup: true });
  let next = 0;
  // Starts at 1 because the moves and `finishTick` compare with the tick before. Actions of tick 0
  // are performed in tick 1.
  for (let tick = 1; tick < ticks; tick++) {
    stage.moveAll(tick);
    for (; next < actions.length && actions[next]!.tick <= tick; next++) stage.perform(actions[next]!);
    stage.finishTick(tick);
    match.nextTick();
  }
  match.finish();
}

/**
 * `from` is the tick of the path's first place, so the place at a tick is `path[tick - from]`.
 */
type Sliding = { item: GroundItem; path: readonly GroundItem['position'][]; from: number };

/** Has the recorded players do what the played ones did. */
class Stage {
  private readonly played: PlayedMatch;
  private readonly match: RecordedMatch;
  /**
   * Entries outlive a drop, so that a later pickup, perhaps by another player, finds the same
   * object again.
   */
  private readonly carried = new Map<number, Carried>();
  /**
   * What each player has in hand, remembered so that `get` and `pickUp` can bring it out again.
   */
  private readonly held = new Map<RecordedPlayer, Carried>();
  private sliding: Sliding[] = [];

  constructor(played: PlayedMatch, match: RecordedMatch) {
    this.played = played;
    this.match = match;
  }

  moveAll(tick: number) {
    for (const [i, { x, y, z, yaw, pitch, duck }] of this.played.tracks.entries()) {
      const player = this.match.players[i]!;
      // Compares with where the player stands now, not with the last tick's note, so someone moved
      // by other means is put back in place.
      const isNew = player.position.x !== x[tick] || player.position.y !== y[tick] || player.position.z !== z[tick];
      if (!isNew && player.view.yaw === yaw[tick] && player.view.pitch === pitch[tick]) continue;
      player.moveTo({ x: x[tick]!, y: y[tick]!, z: z[tick]! }, { yaw: yaw[tick]!, pitch: pitch[tick]! });
      // The track notes ducking in hundredths: 50 is half crouched, passed on as 0.5.
      if (duck[tick] !== duck[tick - 1]) player.crouch(duck[tick]! / 100);
    }
    // Drops are performed after the moves of their tick, so a path goes on here from its second
    // place, one tick later.
    for (const { item, path, from } of this.sliding) {
      const place = path[tick - from];
      if (place) this.match.slideItem(item, place);
    }
    // A path of 5 places from tick 100 has its last at 104 and is forgotten at 105.
    this.sliding = this.sliding.filter(({ path, from }) => tick - from < path.length);
  }

  /** Armour wears off with hits, without a word of its own. */
  finishTick(tick: number) {
    // Comes after the actions, as the track's note for a tick includes what happened in it. Bought
    // armour is put on here too: the `armor` action does no more than pay.
    for (const [i, { armor, helmet, kit }] of this.played.tracks.entries()) {
      if (armor[tick] === armor[tick - 1] && helmet[tick] === helmet[tick - 1] && kit[tick] === kit[tick - 1]) continue;
      this.match.players[i]!.wear({ armor: armor[tick]!, helmet: helmet[tick] === 1, kit: kit[tick] === 1 });
    }
  }

  perform(action: MatchAction) {
    const { match } = this;
    const player = 'player' in action ? match.players[action.player]! : undefined;
    switch (action.kind) {
      case 'roundStart':
        // Paths cut off by the new round must not go on moving items of the old one.
        this.sliding = [];
        return match.startRound();
      case 'live':
        return match.goLive();
      case 'roundEnd':
        return match.endRound(action.winner, action.reason);
      case 'restart':
        for (const { controller } of match.players) match.writer.set(controller, { m_iScore: 0 });
        return match.restart();
      case 'restore':
        return match.restart(action.score);
      case 'switchSides':
        return match.switchSides();
      case 'strip':
        for (const each of match.players) this.strip(each);
        return;
      case 'money':
        return player!.earn(action.amount);
      case 'armor':
        return player!.earn(-action.price);
      case 'get':
        return this.get(player!, action.item, action.price);
      case 'hold':
        // The item must have come through `get` before, or `carried` has nothing to hold.
        this.held.set(player!, this.carried.get(action.item.id)!);
        return player!.hold(this.carried.get(action.item.id));
      case 'drop':
        return this.drop(player!, action);
      case 'pickUp': {
        // The item has to lie on the ground at this point. Afterwards the player takes out again
        // what was in hand before: changing to the new item needs a `hold` of its own.
        const carried = this.carried.get(action.item.id)!;
        match.pickUp(player!, this.lying(carried)!);
        return player!.hold(this.held.get(player!));
      }
      case 'shot':
        return match.fire(player!, { recoilIndex: action.recoil, inaccuracy: action.inaccuracy });
      case 'hurt':
        return this.hurt(action);
      case 'throw':
        match.throwGrenade(player!, action.grenade, action.path);
        return;
      case 'blind': {
        // The blinding is written twice, as an event naming both players and as a duration on the
        // victim's body.
        const victim = match.players[action.victim]!;
        const details = { userid: victim.slot, attacker: match.players[action.attacker]!.slot };
        match.writer.event('player_blind', { ...details, blind_duration: action.seconds });
        return match.writer.set(victim.body, { m_flFlashDuration: action.seconds });
      }
      case 'plantBegin':
        return match.bomb.beginPlant(player!);
      case 'plantAbort':
        return match.bomb.abortPlant(player!);
      case 'planted':
        return match.bomb.plant(player!);
      case 'defuseBegin':
        return match.bomb.beginDefuse(player!);
      case 'defuseAbort':
        return match.bomb.abortDefuse();
      case 'defused':
        return match.bomb.defuse(player!);
      case 'exploded':
        return match.bomb.explode(player!);
      case 'door':
        return this.turnDoor(action.door, action.state, action.yaw);
    }
  }

  private get(player: RecordedPlayer, item: Item, price: number) {
    if (price) player.earn(-price);
    this.match.give(player, item.name);
    // Counts on `give` to put the new item at the end of the bag; this is what links the match's
    // item id to the recorded one.
    this.carried.set(item.id, player.bag.at(-1)!);
    if (this.held.has(player)) player.hold(this.held.get(player));
  }

  private drop(player: RecordedPlayer, { item, path, tick }: MatchAction & { kind: 'drop' }) {
    const carried = this.carried.get(item.id)!;
    // The dead have dropped theirs already.
    const lying = this.lying(carried) ?? this.match.drop(player, carried, path[0]);
    this.sliding.push({ item: lying, path, from: tick });
  }

  private hurt(action: MatchAction & { kind: 'hurt' }) {
    const { players } = this.match;
    // Takes out the names that need translating, so `hit` carries the rest unchanged and its
    // `assister` is a recorded player instead of an index.
    const { attacker, victim, weapon, assister, ...hit } = action;
    this.match.hit(attacker === null ? undefined : players[attacker], players[victim]!, weapon, {
      ...hit,
      assister: assister === null ? undefined : players[assister],
    });
    // Without this, the first `get` of the next round would bring out a weapon lost with the last
    // life.
    if (action.healthAfter === 0) this.held.delete(players[victim]!);
  }

  private strip(player: RecordedPlayer) {
    // Walks over a copy, since items leave the bag during the loop.
    for (const carried of player.bag.slice()) {
      player.leave(carried);
      this.match.writer.remove(carried.entity);
    }
    player.flashbangs = 0;
    this.held.delete(player);
  }

  private turnDoor(id: number, state: 0 | 1 | 2 | 3, yaw: number) {
    // Repeats the order in which the doors were handed to the match, so `i` fits `match.doors`.
    // All leaves of the gate turn, each from its own closed angle.
    const leaves = this.played.map.facts.gates.flatMap((gate) =>
      gate.closedPoses.map(({ angles }) => ({ id: gate.id, angles })),
    );
    for (const [i, leaf] of leaves.entries()) {
      if (leaf.id === id) this.match.turnDoor(this.match.doors[i]!, state, leaf.angles.y + yaw);
    }
  }

  /**
   * Compares by identity, as two items of the same name can lie side by side. Undefined means it
   * isn't on the ground, which `drop` takes as still being carried.
   */
  private lying(carried: Carried): GroundItem | undefined {
    for (const item of this.match.ground) if (item.carried === carried) return item;
    return undefined;
  }
}

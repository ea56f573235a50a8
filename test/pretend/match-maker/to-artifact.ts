/*
 * Derives the stored tables of a match from two sources in the played one: the `actions` list,
 * filtered by kind, and the per-player `tracks`, indexed directly by tick. An action finds its
 * round through its tick, so the rounds have to be in ascending order of `startTick`. Grenades
 * need the most work: a throw gives a flight and, if it lands before the round is over, also an
 * effect whose end depends on what follows the round. Item ids double as entity ids, which ties a
 * dropped bomb among the bomb events to its entry among the dropped items.
 */
import { growSmoke } from '../../../native/tolvanex-demo-entities/grow-smoke.ts';
import { fireSeconds } from '../../../src/shared/game-constants.ts';
import type {
  Artifact,
  ArtifactKill,
  BombEvent,
  Door,
  DroppedItem,
  GrenadeFlight,
  UtilityEffect,
} from '../../../src/shared/records/artifact.ts';
import type { Vector } from '../../../src/shared/records/basics.ts';
import { flamePlaces } from '../demo-writer/grenades-in-play.ts';
import { items } from '../demo-writer/items.ts';
import { journalStepTicks, writeSmokeJournal } from '../demo-writer/smoke-journal.ts';
import { Arena } from './arena.ts';
import { tablesOf } from './artifact-tables.ts';
import { type ActionOf, type PlayedMatch, tickrate } from './played-match.ts';
import { sideOfPlayer } from './sides-played.ts';

const smokeSeconds = 18;
const flameEveryTicks = 8;
const artifactVersion = 24;

/**
 * Both fire grenades become `molotov` here; `fireType` on the flight and the effect keeps them
 * apart.
 */
const kinds = {
  smokegrenade: 'smoke',
  flashbang: 'flash',
  hegrenade: 'he',
  molotov: 'molotov',
  incgrenade: 'molotov',
  decoy: 'decoy',
} as const;

/**
 * Halves go up, also below zero: 12.34 becomes 12.3, 0.25 becomes 0.3 and -0.25 becomes -0.2.
 */
const tenth = (value: number) => Math.round(value * 10) / 10;
const rounded = ({ x, y, z }: Vector): Vector => ({ x: tenth(x), y: tenth(y), z: tenth(z) });

/**
 * The match as its demo would be stored beside the video, made without one. Growing the smoke clouds takes
 * most of the time: `clouds: false` leaves their shapes out.
 */
export function artifactOf(played: PlayedMatch, { clouds = true } = {}): Artifact {
  const { map, players, rounds } = played;
  // Needs at least one round. `teamNum` is taken from the side played in this last round, so it
  // can differ from `startingSide`.
  const last = rounds.at(-1)!.round;
  // Round 0 is the knife round and alone gets a `knife` key, since spreading `false` adds nothing.
  // Game times are ticks divided by the tickrate, counted from tick 0 and not from the round's
  // start.
  return {
    version: artifactVersion,
    mapName: map.name,
    tickrate,
    players: players.map(({ name, steamId, startingSide, knifeSide }, i) => ({
      steamId,
      name,
      teamNum: sideOfPlayer(played, i, last) === 'T' ? 2 : 3,
      startingSide,
      knifeSide,
    })),
    rounds: rounds.map(({ round, startTick, freezeEndTick, endTick, endEventTick, winner, reason }) => ({
      round,
      ...(round === 0 && { knife: true }),
      startTick,
      freezeEndTick,
      endTick,
      endEventTick,
      winner,
      endReason: reason,
      startGameTime: startTick / tickrate,
      freezeEndGameTime: freezeEndTick / tickrate,
    })),
    ...tablesOf(played),
    ...fightsOf(played),
    ...grenadesOf(played, clouds),
    bomb: bombOf(played),
    droppedItems: droppedItemsOf(played),
    doors: doorsOf(played),
    props: [],
    breakables: [],
  };
}

/**
 * Takes the last round that has begun, so the ticks between one round's end and the next one's
 * start still belong to the earlier round. With starts at 100 and 900, tick 899 is in the first
 * and tick 900 in the second. A tick before the first start has no round and must not be asked
 * for.
 */
const roundAt = ({ rounds }: PlayedMatch, tick: number) => rounds.findLast(({ startTick }) => startTick <= tick)!;
/**
 * The type guard narrows the result to the one kind, so that callers can read its own fields. The
 * order of the actions is kept.
 */
const actionsOf = <Kind extends PlayedMatch['actions'][number]['kind']>({ actions }: PlayedMatch, kind: Kind) =>
  actions.filter((action): action is ActionOf<Kind> => action.kind === kind);
const placeOf = ({ tracks }: PlayedMatch, player: number, tick: number): Vector => {
  const { x, y, z } = tracks[player]!;
  return rounded({ x: x[tick]!, y: y[tick]!, z: z[tick]! });
};

/**
 * A kill has no action of its own: it is a hurt that leaves no health. It therefore shows up in
 * both `hurts` and `kills`, with the same tick and round.
 */
function fightsOf(played: PlayedMatch): Pick<Artifact, 'kills' | 'hurts' | 'blinds'> {
  // A null attacker or assister stays null in the tables, while a victim is always a player, hence
  // the assertions on the victim's id and name.
  const idOf = (player: number | null) => (player === null ? null : played.players[player]!.steamId);
  const nameOf = (player: number | null) => (player === null ? null : played.players[player]!.name);
  const hurts = actionsOf(played, 'hurt');
  return {
    hurts: hurts.map((hurt) => ({
      round: roundAt(played, hurt.tick).round,
      tick: hurt.tick,
      attackerSteamId: idOf(hurt.attacker),
      victimSteamId: idOf(hurt.victim)!,
      weapon: hurt.weapon,
      dmgHealth: hurt.damage,
      dmgArmor: hurt.armorDamage,
      healthAfter: hurt.healthAfter,
      hitgroup: hurt.hitgroup,
    })),
    kills: hurts
      .filter(({ healthAfter }) => healthAfter === 0)
      .map(({ tick, attacker, victim, assister, ...kill }): ArtifactKill => ({
        round: roundAt(played, tick).round,
        tick,
        attackerSteamId: idOf(attacker),
        attackerName: nameOf(attacker),
        attackerControllerSteamId: null,
        victimSteamId: idOf(victim)!,
        victimName: nameOf(victim)!,
        victimControllerSteamId: null,
        assisterSteamId: idOf(assister),
        assisterName: nameOf(assister),
        assistedFlash: kill.assistedFlash,
        weapon: kill.weapon,
        headshot: kill.hitgroup === 1,
        noscope: false,
        throughSmoke: kill.throughSmoke,
        penetrated: false,
        attackerBlind: kill.attackerBlind,
        ...(attacker !== null && { attackerPos: placeOf(played, attacker, tick) }),
        victimPos: placeOf(played, victim, tick),
      })),
    blinds: actionsOf(played, 'blind').map(({ tick, attacker, victim, seconds }) => ({
      round: roundAt(played, tick).round,
      tick,
      attackerSteamId: idOf(attacker),
      victimSteamId: idOf(victim)!,
      duration: seconds,
    })),
  };
}

/**
 * Lists a flight for every throw, but an effect only for those whose whole path fits into the
 * round.
 */
function grenadesOf(played: PlayedMatch, clouds: boolean): Pick<Artifact, 'grenades' | 'utility'> {
  const arena = new Arena(played.map);
  // Has to come before the `isOpen` questions about flames and smoke, which therefore see the
  // gates listed as open whatever the match's door actions say.
  for (const { id } of played.map.facts.gates) arena.openDoors.add(id);
  const grenades: GrenadeFlight[] = [];
  const utility: UtilityEffect[] = [];
  for (const { tick, player, grenade, path, item } of actionsOf(played, 'throw')) {
    const { round, endTick: roundEnd } = roundAt(played, tick);
    const burns = grenade === 'molotov' || grenade === 'incgrenade';
    const thrown = {
      round,
      entityId: item.id,
      throwerSteamId: played.players[player]!.steamId,
      throwerSide: sideOfPlayer(played, player, round),
      ...(burns && { fireType: grenade === 'incgrenade' ? ('incendiary' as const) : ('molotov' as const) }),
    };
    // What the round's end cuts off is gone.
    const flown = path.slice(0, roundEnd + 1 - tick);
    // The path's first point belongs to the throw's own tick, hence the `+ 1` in the cut: thrown
    // at 1000 in a round ending at 1010, points 0 to 10 stay. A throw must not come after the
    // round's `endTick`. If one point is left, `second` falls back to it and the launch speed is
    // 0.
    const [first, second = first] = flown;
    // `ticks`, `x`, `y` and `z` run in parallel, one entry per point. The speed is the distance
    // covered in the first tick times the tickrate, measured before rounding, since tenths would
    // distort so short a step.
    grenades.push({
      ...thrown,
      kind: kinds[grenade],
      ticks: flown.map((_, i) => tick + i),
      x: flown.map(({ x }) => tenth(x)),
      y: flown.map(({ y }) => tenth(y)),
      z: flown.map(({ z }) => tenth(z)),
      launchSpeed: Math.round(Math.hypot(second!.x - first!.x, second!.y - first!.y, second!.z - first!.z) * tickrate),
    });
    // Cut short by the round's end, the grenade never lands: its flight is stored without an
    // effect.
    if (flown.length < path.length) continue;

    const at = path.at(-1)!;
    // The last point is the landing, one tick less than the path is long: thrown at 1000 with 65
    // points, it lands at 1064.
    const startTick = tick + path.length - 1;
    // The next round's first tick clears the map.
    const cut = round === played.rounds.at(-1)!.round ? roundEnd : roundEnd + 1;
    // An effect lasts its full time or until the cut, whichever is earlier. After the last round
    // nothing clears the map, so the cut is then the round's own end.
    const until = (ticks: number) => Math.min(cut, startTick + ticks);
    // Only the stored place is rounded. Flames and smoke grow from the exact `at`.
    const effect = { ...thrown, ...rounded(at), startTick };
    if (burns) {
      // Flames without open space 10 units above them go before slots are given out, so slots
      // count on without gaps and slot 0 is the parent of the rest. With none left, `patches` is
      // empty and `flames[0]` is never read.
      const flames = flamePlaces(at).filter(({ x, y, z }) => arena.isOpen(x, y, z + 10));
      const endTick = until(fireSeconds * tickrate - 1);
      // The fire spreads one slot every 8 ticks: slot 3 lights 24 ticks after the landing. Slots
      // that would light at or after the fire's end are left out, which matters when the round
      // cuts it short.
      const patches = flames
        .map((flame, slot) => ({
          slot,
          position: rounded(flame),
          parentPosition: rounded(flames[0]!),
          startTick: startTick + slot * flameEveryTicks,
          endTick,
        }))
        .filter((patch) => patch.startTick < endTick);
      utility.push({ ...effect, kind: 'inferno', endTick, patches });
    } else if (grenade === 'smokegrenade') {
      const endTick = until(smokeSeconds * tickrate);
      // Without clouds this is undefined, and the effect then has no `smokeVoxels` key at all.
      const smokeVoxels = clouds ? growCloud(arena, at, item.id, startTick, endTick) : undefined;
      utility.push({ ...effect, kind: 'smoke', endTick, ...(smokeVoxels && { smokeVoxels }) });
    } else utility.push({ ...effect, kind: kinds[grenade], endTick: startTick });
  }
  // Throws come in order of leaving the hand, effects in order of landing: a smoke thrown at 100
  // that lands at 300 goes after a flash thrown at 150 that lands at 200.
  return { grenades, utility: utility.toSorted((a, b) => a.startTick - b.startTick) };
}

/**
 * Writes the journal for the smoke's full life and then cuts it, so a smoke that ends early begins
 * just like one that doesn't.
 */
function growCloud(arena: Arena, at: Vector, entityId: number, startTick: number, endTick: number) {
  const steps = Math.floor((smokeSeconds * tickrate) / journalStepTicks);
  // Ticks ascend, so the filter takes away no more than the tail. That keeps `ticks[i]` the tick
  // of `records[i]` when the records are cut to the same length below.
  const ticks = Array.from({ length: steps }, (_, step) => startTick + step * journalStepTicks).filter(
    (tick) => tick < endTick,
  );
  const records = writeSmokeJournal([at.x, at.y, at.z], steps, ([x, y, z]) => !arena.isOpen(x, y, z));
  // The frames are grown from the very bytes stored as the journal, over the same ticks, so the
  // two have to be changed together.
  const bytes = Buffer.concat(records.slice(0, ticks.length));
  return {
    entityId,
    entityIndex: entityId,
    origin: at,
    voxelSize: 20,
    frames: growSmoke({ origin: at, bytes, ticks }),
    journal: { data: bytes.toString('base64'), ticks },
  };
}

/**
 * Also decides which actions count: `bombOf` drops a kind that is neither a key here nor a c4
 * changing hands.
 */
const bombKinds = {
  plantBegin: 'plant_begin',
  plantAbort: 'plant_abort',
  planted: 'planted',
  defuseBegin: 'defuse_begin',
  defuseAbort: 'defuse_abort',
  defused: 'defused',
  exploded: 'exploded',
} as const;

function bombOf(played: PlayedMatch): BombEvent[] {
  const { actions, players } = played;
  // The place of the latest plant, kept across rounds and replaced by the next one.
  let planted: Vector | undefined;
  return actions.flatMap((action): BombEvent[] => {
    if (!('player' in action) || action.player === null) return [];
    const { tick, player } = action;
    const isOver = action.kind === 'defused' || action.kind === 'exploded';
    // A defusal or explosion happens where the bomb lies, not where its player stands: the planter
    // may be far away by then.
    const place = isOver && planted ? planted : placeOf(played, player, tick);
    if (action.kind === 'planted') planted = place;
    const event = { round: roundAt(played, tick).round, tick, playerSteamId: players[player]!.steamId, ...place };
    const isBomb = 'item' in action && action.item.name === 'c4';
    // Being given the bomb counts as picking it up, so its carrier is known from the start.
    if (isBomb && (action.kind === 'get' || action.kind === 'pickUp')) return [{ ...event, kind: 'pickup' }];
    if (isBomb && action.kind === 'drop') return [{ ...event, kind: 'dropped', droppedItemId: action.item.id }];
    if (!(action.kind in bombKinds)) return [];
    const kind = bombKinds[action.kind as keyof typeof bombKinds];
    return [{ ...event, kind, ...(action.kind === 'defuseBegin' && { haskit: action.kit }) }];
  });
}

/**
 * Gives one entry per drop, so an item dropped twice has two entries with the same `entityId`.
 */
function droppedItemsOf(played: PlayedMatch): DroppedItem[] {
  const pickUps = actionsOf(played, 'pickUp');
  // Every dropped item needs an earlier `get`, which names its first owner. The owner's team is
  // that of the round of the `get`, not of the drop.
  const owners = new Map(actionsOf(played, 'get').map(({ item, player, tick }) => [item.id, { player, tick }]));
  return actionsOf(played, 'drop').map(({ tick, player, item, path }) => {
    const { round, endTick } = roundAt(played, tick);
    // Looks from this drop to the round's end. For an item dropped at 500, taken at 520 and
    // dropped again at 700, the second drop passes over the pickup at 520.
    const taken = pickUps.find((pickUp) => pickUp.item.id === item.id && pickUp.tick >= tick && pickUp.tick <= endTick);
    const { cls, itemDefIndex, clip, reserve } = items[item.name];
    const owner = owners.get(item.id)!;
    const isLast = round === played.rounds.at(-1)!.round;
    // An item nobody takes lies until the next round's first tick, or until the end of the last
    // round. Samples of its path beyond that tick are left out.
    const lastTick = taken?.tick ?? (isLast ? endTick : endTick + 1);
    return {
      entityId: item.id,
      entityIndex: item.id,
      className: cls,
      itemDefIndex,
      round,
      dropTick: tick,
      endTick: lastTick,
      endReason: taken ? 'picked_up' : isLast ? 'demo_end' : 'removed',
      dropperSteamId: played.players[player]!.steamId,
      originalOwnerSteamId: played.players[owner.player]!.steamId,
      pickedUpBySteamId: taken ? played.players[taken.player]!.steamId : null,
      originalTeam: sideOfPlayer(played, owner.player, roundAt(played, owner.tick).round) === 'T' ? 2 : 3,
      clipAmmo: clip < 0 ? null : clip,
      reserveAmmo: clip < 0 ? null : reserve,
      wasActiveWeapon: true,
      samples: path
        .map((position, i) => ({ tick: tick + i, position: rounded(position) }))
        .filter((sample) => sample.tick <= lastTick),
    };
  });
}

function doorsOf(played: PlayedMatch): Door[] {
  const turns = actionsOf(played, 'door');
  // A gate with several leaves gives one door per leaf, told apart by the number at the end of the
  // key. The leaves share the gate's turns.
  return played.map.facts.gates.flatMap(({ id, key, closedPoses }) =>
    closedPoses.map(({ position, angles }, leaf): Door => {
      // Each round begins with closed doors.
      const closed = [1, ...played.rounds.map(({ startTick }) => startTick)].map((tick) => ({
        tick,
        state: 0,
        yaw: 0,
      }));
      // The sort is stable and the closed entries come first, so on a shared tick the reset
      // precedes the turn. Entries equal to the one before are dropped: with rounds starting at
      // 1000 and 2000 and no turns, just the sample at tick 1 stays.
      const samples = [...closed, ...turns.filter(({ door }) => door === id)]
        .toSorted((a, b) => a.tick - b.tick)
        .filter(({ state, yaw }, i, all) => state !== all[i - 1]?.state || yaw !== all[i - 1]?.yaw);
      // A turn's yaw is relative to the closed leaf: closed at 90 and turned by 45, the sample
      // says 135.
      return {
        key: `${key}-${leaf}`,
        closedPosition: position,
        closedAngles: angles,
        mins: { x: -1, y: 0, z: 0 },
        maxs: { x: 1, y: 60, z: 110 },
        samples: samples.map(({ tick, state, yaw }) => ({
          tick,
          state,
          locked: false,
          position,
          angles: { ...angles, y: angles.y + yaw },
        })),
      };
    }),
  );
}

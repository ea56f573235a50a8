/*
 * Adds the defuse kits that fell with their owners to a recording's dropped items. Deaths and
 * pick-ups are walked through together in the order of their ticks: a death makes a drop that
 * lasts to the end of the round, and a pick-up changes the nearest one still lying there. The
 * lists passed in stay unchanged.
 */
import type { ExtractedPlayer, MatchExtract } from '../../../../../native/tolvanex-demo-entities/match-extract.ts';
import type { ArtifactRound, DroppedItem } from '../../../../shared/records/artifact.ts';
import type { Vector } from '../../../../shared/records/basics.ts';
import { teamAt } from './team-at.ts';

type InRound<Row> = Row & { round: number };

type Told = {
  deaths: readonly InRound<MatchExtract['kills'][number]>[];
  pickups: readonly InRound<MatchExtract['defuserPickups'][number]>[];
  players: readonly ExtractedPlayer[];
  rounds: readonly ArtifactRound[];
};

const counterTerrorists = 3;
const className = 'CItemDefuser';
const itemDefIndex = 55;
/** No entity of the game has such an index, nor such an id. */
const entityIndex = 8192;
const firstEntityId = 2 ** 32;
/** A kit that fell lies about where its owner did. */
const nearUnits = 160;
const nearTicks = 16;

const distance = (a: Vector, b: Vector) => Math.hypot(a.x - b.x, a.y - b.y, a.z - b.z);
const tenth = (value: number) => Math.round(value * 10) / 10;

/** Recordings seldom show defuse kits on the ground, but they tell who died with one and who took one. */
export function addDefuserDrops(
  items: readonly DroppedItem[],
  { deaths, pickups, players, rounds }: Told,
): DroppedItem[] {
  const drops: DroppedItem[] = [];
  // Deaths are put first and the sort is stable, so a kit can be taken in the very tick it fell.
  const events = [...deaths, ...pickups].toSorted((a, b) => a.tick - b.tick);
  for (const event of events) {
    // Pick-ups have a position, while deaths have victimPos instead.
    if ('position' in event) takeNearest(drops, event);
    else {
      const drop = dropOf(event);
      if (drop) drops.push({ ...drop, entityId: firstEntityId + drops.length });
    }
  }
  return [...items, ...drops].toSorted((a, b) => a.dropTick - b.dropTick);

  function dropOf({ round, tick, victimSteamId, victimPos, victimHadDefuser }: Told['deaths'][number]) {
    const victim = players.find(({ steamId }) => steamId === victimSteamId);
    if (!victimHadDefuser || !victimPos || !victim || teamAt(victim, tick) !== counterTerrorists) return undefined;
    // A kit that the recording does show must not be added again. Both limits are inclusive: 16
    // ticks and 160 units away still counts as the same kit.
    const isKnown = items.some(
      (item) =>
        item.className === className &&
        item.round === round &&
        Math.abs(item.dropTick - tick) <= nearTicks &&
        distance(item.samples[0]!.position, victimPos) <= nearUnits,
    );
    if (isKnown) return undefined;
    const position = { x: tenth(victimPos.x), y: tenth(victimPos.y), z: tenth(victimPos.z) };
    // It lies there until the round ends unless takeNearest changes that. The death's round has to
    // be among the rounds.
    return {
      entityIndex,
      className,
      itemDefIndex,
      round,
      dropTick: tick,
      endTick: rounds.find((candidate) => candidate.round === round)!.endTick,
      endReason: 'removed' as const,
      dropperSteamId: victimSteamId,
      originalOwnerSteamId: null,
      pickedUpBySteamId: null,
      originalTeam: counterTerrorists,
      clipAmmo: null,
      reserveAmmo: null,
      wasActiveWeapon: false,
      samples: [{ tick, position }],
    };
  }
}

function takeNearest(drops: readonly DroppedItem[], { round, tick, playerSteamId, position }: Told['pickups'][number]) {
  // A kit that was taken no longer has the reason removed, so a second pick-up can't claim it.
  const [nearest] = drops
    .filter((drop) => drop.round === round && drop.endReason === 'removed')
    .map((drop) => ({ drop, units: distance(drop.samples[0]!.position, position) }))
    .filter(({ units }) => units <= nearUnits)
    .toSorted((a, b) => a.units - b.units);
  // Changes the drop in place, so the list that addDefuserDrops is building shows it.
  if (nearest) Object.assign(nearest.drop, { endTick: tick, endReason: 'picked_up', pickedUpBySteamId: playerSteamId });
}

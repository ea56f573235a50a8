/*
 * Builds what the roster and the kill feed show at one tick. Each player's series is sampled into
 * a row, the rows are sorted by number and split by side, and the feed and both scores are worked
 * out from the same tick. Nothing is kept between calls, so jumping back in a match gives the
 * right answer too. As each call makes new rows, a comparison by content is offered to tell
 * whether one has changed.
 */
import { tickrateOf } from '../../../shared/game-constants.ts';
import type {
  ArtifactKill,
  ArtifactPlayer,
  ArtifactRound,
  ArtifactRoundSlice,
} from '../../../shared/records/artifact.ts';
import type { Side } from '../../../shared/records/basics.ts';
import { bombStateAt } from '../../../shared/replay/bomb.ts';
import { type PlayerSeries, samplePlayerAt } from '../../../shared/replay/player-series.ts';
import { controllerAt, playerNumbers } from '../../../shared/replay/players.ts';
import type { SideInput } from '../../../shared/replay/sides.ts';
import { blindShare } from '../minimap/layers/blind-share.ts';
import { sideInRound } from '../minimap/layers/side-in-round.ts';

/**
 * The limit itself still counts: at 64 ticks a second a kill at tick 1000 is listed up to tick
 * 1512 and gone at 1513.
 */
const feedSeconds = 8;

/** One player at one tick. */
export type RosterRow = {
  steamId: string;
  /**
   * Null when the player has no number; such rows come last.
   */
  number: number | null;
  name: string;
  side: Side;
  alive: boolean;
  isPov: boolean;
  /**
   * 0 for the dead, whatever the sample says.
   */
  health: number;
  armor: number;
  helmet: boolean;
  defuser: boolean;
  money: number;
  /**
   * Empty when the sample's index leads to no weapon name.
   */
  weapon: string;
  /** Null where the demo doesn't tell. */
  loadout: readonly string[] | null;
  /** 0 to 1. */
  blind: number;
  carrier: boolean;
};

export type KillFeedEntry = {
  /**
   * Tick and victim together, since two players may die on the same tick.
   */
  key: string;
  tick: number;
  /** Null for the world and the bomb. */
  attackerName: string | null;
  attackerSteamId: string | null;
  attackerSide: Side | null;
  assisterName: string | null;
  assisterSide: Side | null;
  assistedFlash: boolean;
  victimName: string;
  victimSteamId: string;
  /**
   * T when the victim's side can't be found; the other sides in an entry are null then.
   */
  victimSide: Side;
  weapon: string;
  headshot: boolean;
  smoke: boolean;
  wallbang: boolean;
};

export type RosterModel = {
  round: number;
  ctScore: number;
  tScore: number;
  ct: RosterRow[];
  t: RosterRow[];
  feed: KillFeedEntry[];
  /** The demo tells what players carry. */
  hasEquip: boolean;
};

/**
 * The slice holds one round, but the score needs all rounds of the match.
 */
type Moment = {
  data: ArtifactRoundSlice;
  ser: readonly PlayerSeries[];
  rounds: readonly ArtifactRound[];
  sideInput: SideInput;
  tick: number;
  displayPovSteamId: string | undefined;
};

export function buildRoster({ data, ser, rounds, sideInput, tick, displayPovSteamId }: Moment): RosterModel {
  const { players, weapons = [], loadouts, bomb = [], droppedItems, blinds = [], kills = [], round } = data;
  const tickrate = tickrateOf(data);
  const numbers = playerNumbers(players);
  const { carrierSteamId } = bombStateAt(bomb, tick, droppedItems);
  // Sides are those of the slice's round: the same team number may be on the other side in another
  // round.
  const sideOf = (teamNum: number) => sideInRound({ data, sideInput }, teamNum);
  const rows = ser.flatMap((series): RosterRow[] => {
    const sample = samplePlayerAt(series, tick);
    // A player without a sample at this tick gets no row, so a team may list fewer players than it
    // has.
    if (!sample) return [];
    const { steamId, name, teamNum, controlledBy } = series;
    const { alive, armor, helmet, defuser, money, weaponIdx, loadoutIdx } = sample;
    // While someone else controls this player, both names are shown, as in "Bot (Player)".
    const controller = controllerAt(controlledBy, tick)?.name;
    return [
      {
        steamId,
        number: numbers.get(steamId) ?? null,
        name: controller ? `${name} (${controller})` : name,
        side: sideOf(teamNum),
        alive,
        isPov: steamId === displayPovSteamId,
        health: alive ? sample.health : 0,
        armor,
        helmet,
        defuser,
        money,
        weapon: weapons[weaponIdx] ?? '',
        loadout: loadouts?.[loadoutIdx]?.map((weapon) => weapons[weapon] ?? '') ?? null,
        blind: alive ? blindShare(blinds, steamId, tick, tickrate) : 0,
        carrier: steamId === carrierSteamId,
      },
    ];
  });
  // Two rows without a number give Infinity minus Infinity, which is NaN; sort takes that for
  // equal and leaves them in the order of the series.
  rows.sort((a, b) => (a.number ?? Infinity) - (b.number ?? Infinity));
  const ctScore = roundsWon('CT', rounds, sideInput, round, tick);
  return {
    round: round.round,
    ctScore,
    tScore: roundsWon('T', rounds, sideInput, round, tick),
    ct: rows.filter(({ side }) => side === 'CT'),
    t: rows.filter(({ side }) => side === 'T'),
    feed: kills
      .filter((kill) => kill.tick <= tick && (tick - kill.tick) / tickrate <= feedSeconds)
      .map((kill) =>
        feedEntry(kill, players, (steamId) => {
          // The killer, the helper or the victim may have no series, or no id at all: the answer
          // is null then.
          const series = ser.find((each) => each.steamId === steamId);
          return series ? sideOf(series.teamNum) : null;
        }),
      ),
    hasEquip: data.ticks.armor !== undefined,
  };
}

function feedEntry(
  kill: ArtifactKill,
  players: readonly ArtifactPlayer[],
  sideOf: (steamId: string | null | undefined) => Side | null,
): KillFeedEntry {
  // A missing helper's name becomes null here, so the entry never holds undefined.
  const { tick, attackerSteamId, victimSteamId, assisterSteamId, assisterName = null, weapon, headshot } = kill;
  const nameOf = (name: string, controllerSteamId: string | null | undefined) => {
    const controller = players.find(({ steamId }) => steamId === controllerSteamId)?.name;
    return controller ? `${name} (${controller})` : name;
  };
  return {
    key: `${tick}:${victimSteamId}`,
    tick,
    attackerName: kill.attackerName ? nameOf(kill.attackerName, kill.attackerControllerSteamId) : null,
    attackerSteamId,
    attackerSide: sideOf(attackerSteamId),
    assisterName,
    assisterSide: sideOf(assisterSteamId),
    assistedFlash: kill.assistedFlash ?? false,
    victimName: nameOf(kill.victimName ?? '', kill.victimControllerSteamId),
    victimSteamId,
    victimSide: sideOf(victimSteamId) ?? 'T',
    weapon: weapon.replace(/^weapon_/, ''),
    headshot,
    smoke: kill.throughSmoke ?? false,
    wallbang: kill.penetrated ?? false,
  };
}

/** The score of the team that is on a side now: it may have won its rounds on the other one. */
function roundsWon(
  side: Side,
  rounds: readonly ArtifactRound[],
  sideInput: SideInput,
  current: ArtifactRound,
  tick: number,
) {
  // First finds which team is on this side in the current round; its wins are then counted on
  // whichever side it was. If team 3 is CT now and was T in round 2, a T win in round 2 goes to
  // the CT score.
  const team = [2, 3].find((teamNum) => sideInRound({ data: { round: current }, sideInput }, teamNum) === side);
  if (team === undefined) return 0;
  return rounds.filter((round) => {
    const { knife, winner, endTick, endEventTick = endTick } = round;
    // Leaves out knife rounds, rounds numbered below 1, those without a winner and those not yet
    // over at this tick. The end event decides when it is there, else the round's end tick.
    if (knife || round.round < 1 || !winner || endEventTick > tick) return false;
    return sideInRound({ data: { round }, sideInput }, team) === winner;
  }).length;
}

export function sameRosterRow(a: RosterRow, b: RosterRow): boolean {
  // Loadouts are new arrays in each model, so their contents are compared, order included. Null
  // and an empty loadout differ: one joins to undefined, the other to an empty string. Another
  // field holding an array or object would need its own case, or rows would always seem changed.
  return (Object.keys(a) as (keyof RosterRow)[]).every((key) =>
    key === 'loadout' ? a.loadout?.join('|') === b.loadout?.join('|') : a[key] === b[key],
  );
}

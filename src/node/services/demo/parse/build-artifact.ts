/*
 * Assembles the artifact from what was read out of a recording. The rounds are settled first,
 * because all else hangs on them: they bound the window to which tables of ticks and shots are
 * cut, and they give each event its round or drop it. Drops of defuse kits are worked out last,
 * from deaths and pickups already placed. Weapons, loadouts, doors and props pass through
 * unchanged.
 */
import type { ArtifactRound, GrenadeFlight, UtilityEffect } from '../../../../shared/records/artifact.ts';
import type { TickSpan } from '../../../../shared/records/basics.ts';
import { lastRowAt } from '../../../../shared/replay/player-series.ts';
import { sideOfTeamNum } from '../../../../shared/replay/players.ts';
import { encodePovTicks } from '../artifact/pov-ticks.ts';
import { sliceTable, type TickWindow } from '../artifact/slice-table.ts';
import type { WritableArtifact } from '../artifact/write-artifact.ts';
import { buildPlayers } from './build-players.ts';
import { buildRounds } from './build-rounds.ts';
import { addDefuserDrops } from './defuser-drops.ts';
import { launchSpeedOf } from './launch-speed.ts';
import type { Extract, RowBlock } from './read-extract.ts';

/** Goes up with whatever artifacts gain: features are offered from the version on that holds what they need. */
export const artifactVersion = 24;

/**
 * Puts together what the recording tells, round by round. Whatever happened outside the rounds, as in a
 * warm-up, is left out.
 */
export function buildArtifact(extract: Extract): WritableArtifact {
  const { mapName, tickrate, weapons, loadouts, povTicks, doors, props } = extract;
  const rounds = roundsOf(extract);
  // Without rounds the window runs from 0 to -1 and so holds no tick. Gaps between rounds stay in
  // the tables, as only the outer ends are cut.
  const window: TickWindow = { from: rounds[0]?.startTick ?? 0, to: rounds.at(-1)?.endTick ?? -1 };
  const place = placeInto(rounds);
  const view = povTicks && tableOf(povTicks, window);
  // Needed ahead of the result: the players found in these rows are the ones buildPlayers takes as
  // present, so somebody seen only in the warm-up is not.
  const ticks = tableOf(extract.ticks, window);
  // `victimHadDefuser` is taken off the stored kills, while the deaths given to addDefuserDrops
  // keep it, since it tells who had a kit to drop. An empty table of the recorded player's ticks
  // is left out, as its first row has to name the player.
  return {
    version: artifactVersion,
    mapName,
    tickrate,
    players: buildPlayers(extract.players, rounds, new Set(ticks.playerIdx)),
    rounds,
    ticks,
    fightTicks: tableOf(extract.fightTicks, window),
    ...(view && view.tick.length > 0 && { povTicks: encodePovTicks({ ...view, playerIdx: view.playerIdx[0]! }) }),
    shots: sliceTable(extract.shots, window),
    weapons,
    loadouts,
    kills: place(extract.kills, atTick).map(({ victimHadDefuser: _hadDefuser, ...kill }) => kill),
    hurts: place(extract.hurts, atTick),
    blinds: place(extract.blinds, atTick),
    grenades: place(grenadesOf(extract), ({ ticks }) => ticks[0]!),
    utility: place(utilityOf(extract), ({ startTick }) => startTick),
    bomb: place(extract.bomb, atTick),
    droppedItems: addDefuserDrops(
      place(extract.droppedItems, ({ dropTick }) => dropTick),
      {
        deaths: place(extract.kills, atTick),
        pickups: place(extract.defuserPickups, atTick),
        players: extract.players,
        rounds,
      },
    ),
    doors,
    props,
    breakables: place(extract.breakables, atTick),
  };
}

/** A recording without any mark of a round is one round. */
function roundsOf(extract: Extract): ArtifactRound[] {
  const rounds = buildRounds(extract);
  const { tick } = extract.ticks;
  if (rounds.length > 0 || tick.length === 0) return rounds;
  // The one round spans from the first tick to the last and has no freeze time. A recording
  // without ticks gets no round at all.
  return [{ round: 1, startTick: tick[0]!, freezeEndTick: tick[0]!, endTick: extract.lastTick }];
}

const atTick = ({ tick }: { tick: number }) => tick;

function placeInto(rounds: readonly ArtifactRound[]) {
  // Has to ascend for the search by tick, so the rounds must come in order of time.
  const starts = rounds.map(({ startTick }) => startTick);
  return <Row extends object>(rows: readonly Row[], tickOf: (row: Row) => number): (Row & { round: number })[] =>
    rows.flatMap((row) => {
      const tick = tickOf(row);
      const round = rounds[lastRowAt(starts, tick)];
      // The last round begun by then may be over: if one ends at 900 and the next starts at 1000,
      // a row at 950 finds the first and is dropped. The row's fields are spread last, so a
      // `round` of its own would win.
      return round && tick <= round.endTick ? [{ round: round.round, ...row }] : [];
    });
}

/**
 * Cuts the rows to the window and renames the index columns. Two columns become one: 0 for not
 * scoped, 2 for scoped at zoom level 2, and 1 for scoped at any other level, so a zoom level left
 * over without a scope does not count.
 */
function tableOf<Passed>(rows: RowBlock<Passed>, window: TickWindow) {
  const { roster, weapon, loadout, isScoped, zoomLvl, ...columns } = sliceTable(rows, window);
  return {
    ...columns,
    playerIdx: roster,
    weaponIdx: weapon,
    loadoutIdx: loadout,
    scoped: new Int8Array(roster.length).map((_, row) => (isScoped[row] ? (zoomLvl[row] === 2 ? 2 : 1) : 0)),
  };
}

/**
 * The thrower's velocity serves to work out the launch speed and is not stored. Where no speed can
 * be told, the field is absent instead of null.
 */
const grenadesOf = ({ grenades, tickrate }: Extract): Omit<GrenadeFlight, 'round'>[] =>
  grenades.map(({ throwerVelocity, ...flight }) => {
    const launchSpeed = launchSpeedOf(flight, throwerVelocity, tickrate);
    return { ...flight, ...(launchSpeed !== null && { launchSpeed }) };
  });

/**
 * Brings effects, smokes and infernos into one shape and one order of time. The sort is stable, so
 * those that start on the same tick stay in that order of kinds.
 */
function utilityOf({ effects, smokes, infernos }: Extract): Omit<UtilityEffect, 'round'>[] {
  const thrownBy = ({
    startTick,
    endTick,
    entityIndex,
    throwerSteamId,
    team,
  }: TickSpan & { entityIndex: number; throwerSteamId: string | null; team: number | null }) => ({
    startTick,
    endTick,
    entityId: entityIndex,
    throwerSteamId,
    throwerSide: sideOfTeamNum(team),
  });
  return [
    ...effects,
    ...smokes.map((smoke) => {
      const { entityId, entityIndex, origin, voxelSize, frames, journal, journalTicks } = smoke;
      // A journal is of use only with its ticks, so both are kept or neither is.
      const record = journal && journalTicks?.length ? { journal: { data: journal, ticks: journalTicks } } : {};
      return {
        kind: 'smoke' as const,
        ...thrownBy(smoke),
        ...origin,
        smokeVoxels: { entityId, entityIndex, origin, voxelSize, frames, ...record },
      };
    }),
    ...infernos.map((inferno) => ({
      kind: 'inferno' as const,
      ...thrownBy(inferno),
      ...inferno.startPosition,
      fireType: inferno.isIncendiary ? ('incendiary' as const) : ('molotov' as const),
      patches: inferno.patches,
    })),
  ].toSorted((a, b) => a.startTick - b.startTick);
}

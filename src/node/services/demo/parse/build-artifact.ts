import type { ExtractedPlayer } from '../../../../../native/tolvanex-demo-entities/match-extract.ts';
import type {
  ArtifactPlayer,
  ArtifactRound,
  GrenadeFlight,
  UtilityEffect,
} from '../../../../shared/records/artifact.ts';
import type { TickSpan } from '../../../../shared/records/basics.ts';
import { roundEndTick } from '../../../../shared/replay/kills.ts';
import { lastRowAt } from '../../../../shared/replay/player-series.ts';
import { sideOfTeamNum } from '../../../../shared/replay/players.ts';
import { inferSides, sideFromStart } from '../../../../shared/replay/sides.ts';
import { encodePovTicks } from '../artifact/pov-ticks.ts';
import { sliceTable, type TickWindow } from '../artifact/slice-table.ts';
import type { WritableArtifact } from '../artifact/write-artifact.ts';
import { buildRounds } from './build-rounds.ts';
import { addDefuserDrops } from './defuser-drops.ts';
import { launchSpeedOf } from './launch-speed.ts';
import type { Extract, RowBlock } from './read-extract.ts';
import { teamAt } from './team-at.ts';

/** Features are offered from the version on that holds what they need. */
export const artifactVersion = 24;

/**
 * Puts together what the recording tells, round by round. Whatever happened outside the rounds, as in a
 * warm-up, is left out.
 */
export function buildArtifact(extract: Extract): WritableArtifact {
  const { mapName, tickrate, weapons, loadouts, povTicks, doors, props } = extract;
  const rounds = roundsOf(extract);
  const window: TickWindow = { from: rounds[0]?.startTick ?? 0, to: rounds.at(-1)?.endTick ?? -1 };
  const place = placeInto(rounds);
  const view = povTicks && tableOf(povTicks, window);
  return {
    version: artifactVersion,
    mapName,
    tickrate,
    players: playersOf(extract, rounds),
    rounds,
    ticks: tableOf(extract.ticks, window),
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
  return [{ round: 1, startTick: tick[0]!, freezeEndTick: tick[0]!, endTick: extract.lastTick }];
}

const atTick = ({ tick }: { tick: number }) => tick;

function placeInto(rounds: readonly ArtifactRound[]) {
  const starts = rounds.map(({ startTick }) => startTick);
  return <Row extends object>(rows: readonly Row[], tickOf: (row: Row) => number): (Row & { round: number })[] =>
    rows.flatMap((row) => {
      const tick = tickOf(row);
      const round = rounds[lastRowAt(starts, tick)];
      return round && tick <= round.endTick ? [{ round: round.round, ...row }] : [];
    });
}

function playersOf({ players }: Extract, rounds: readonly ArtifactRound[]): ArtifactPlayer[] {
  const last = rounds.at(-1);
  const matchEnd = last ? roundEndTick(last) : 0;
  const known = players.map((player) => ({
    player,
    // After the match people leave their teams, or are moved to the other one.
    teamNum: player.teams.findLast(({ tick, teamNum }) => tick <= matchEnd && sideOfTeamNum(teamNum))?.teamNum,
  }));
  const { halfRounds } = inferSides(known.map(({ player, teamNum }) => ({ ...player, teamNum: teamNum ?? 0 })));
  const knife = rounds.find((round) => round.knife);
  return known.map(({ player, teamNum }) => {
    const { steamId, name, isBot, controlledBy } = player;
    const knifeSide = knife && sideOfTeamNum(teamAt(player, knife.endTick));
    const startingSide = startingSideOf(player, rounds, halfRounds);
    return {
      steamId,
      name,
      teamNum: teamNum ?? player.teamNum,
      ...(isBot && { isBot }),
      ...(startingSide && { startingSide }),
      ...(knifeSide && { knifeSide }),
      ...(controlledBy.length > 0 && { controlledBy }),
    };
  });
}

/** Told by the first round in which the player was on a side, even if that was not the first of all. */
function startingSideOf(player: ExtractedPlayer, rounds: readonly ArtifactRound[], halfRounds: number) {
  for (const { round, freezeEndTick } of rounds) {
    const side = round > 0 && sideOfTeamNum(teamAt(player, freezeEndTick));
    if (side) return sideFromStart(side, round, halfRounds);
  }
  return undefined;
}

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

const grenadesOf = ({ grenades, tickrate }: Extract): Omit<GrenadeFlight, 'round'>[] =>
  grenades.map(({ throwerVelocity, ...flight }) => {
    const launchSpeed = launchSpeedOf(flight, throwerVelocity, tickrate);
    return { ...flight, ...(launchSpeed !== null && { launchSpeed }) };
  });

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

import type { ExtractedPlayer } from '../../../../../native/tolvanex-demo-entities/match-extract.ts';
import type { ArtifactPlayer, ArtifactRound } from '../../../../shared/records/artifact.ts';
import { roundEndTick } from '../../../../shared/replay/kills.ts';
import { sideOfTeamNum } from '../../../../shared/replay/players.ts';
import { inferSides, sideFromStart } from '../../../../shared/replay/sides.ts';
import { teamAt } from './team-at.ts';

const noTeam = 0;

/** The match's people in the order of the recording. `present` holds the indexes of those who were there in a round. */
export function buildPlayers(
  players: readonly ExtractedPlayer[],
  rounds: readonly ArtifactRound[],
  present: ReadonlySet<number>,
): ArtifactPlayer[] {
  const last = rounds.at(-1);
  const matchEnd = last ? roundEndTick(last) : 0;
  const known = players.map((player, index) => ({
    player,
    // Whoever left in the warm-up is on no team. After the match people leave theirs, or are moved to the other one.
    teamNum: present.has(index)
      ? (player.teams.findLast(({ tick, teamNum }) => tick <= matchEnd && sideOfTeamNum(teamNum))?.teamNum ??
        player.teamNum)
      : noTeam,
  }));
  const { halfRounds } = inferSides(known.map(({ player, teamNum }) => ({ ...player, teamNum })));
  const knife = rounds.find((round) => round.knife);
  return known.map(({ player, teamNum }) => {
    const { steamId, name, isBot, controlledBy } = player;
    const knifeSide = knife && teamNum !== noTeam && sideOfTeamNum(teamAt(player, knife.endTick));
    const startingSide = teamNum === noTeam ? undefined : startingSideOf(player, rounds, halfRounds);
    return {
      steamId,
      name,
      teamNum,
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

/*
 * Checks which team and starting side buildPlayers gives to somebody who stays, leaves, comes
 * late, is moved after the match or was never there in a round. Each case lists team changes by
 * tick, and the tested player is always the first of ten.
 */
import { expect, test } from 'vitest';
import type { ExtractedPlayer } from '../../../../../native/tolvanex-demo-entities/match-extract.ts';
import type { ArtifactRound } from '../../../../shared/records/artifact.ts';
import { buildPlayers } from './build-players.ts';

/** Thirteen rounds of 1000 ticks after a warm-up as long; sides change before the last. */
const rounds = Array.from({ length: 13 }, (_, i): ArtifactRound => {
  const startTick = 1000 * (i + 1);
  return {
    round: i + 1,
    startTick,
    freezeEndTick: startTick + 100,
    endEventTick: startTick + 800,
    endTick: startTick + 999,
  };
});
/**
 * The start of round 13 and the end event of that same round, which closes the match; the 199
 * ticks after it no longer count for teams.
 */
const [halftime, matchEnd] = [13_000, 13_800];
const [terrorists, counterTerrorists] = [2, 3];
const stays = { 0: terrorists, [halftime]: counterTerrorists };

// Who comes at 13,050 is first on a side in round 13, as a counter-terrorist; sides have changed
// by then, so the start is told as T. Team 0 at tick 5000 is no side, so the team before it
// stands.
test.each<{ name: string; teams: Record<number, number>; isPresent?: boolean; expected: object }>([
  { name: 'plays to the end', teams: stays, expected: { teamNum: 3, startingSide: 'T' } },
  { name: 'leaves in the middle', teams: { 0: 2, 5000: 0 }, expected: { teamNum: 2, startingSide: 'T' } },
  { name: 'comes after half-time', teams: { [halftime + 50]: 3 }, expected: { teamNum: 3, startingSide: 'T' } },
  {
    name: 'is moved to the other team after the match',
    teams: { ...stays, [matchEnd + 100]: terrorists },
    expected: { teamNum: 3, startingSide: 'T' },
  },
  { name: 'is gone when the match begins', teams: { 0: 2 }, isPresent: false, expected: { teamNum: 0 } },
])('who $name', ({ teams, isPresent = true, expected }) => {
  // Keys that are whole numbers come out in ascending order, and buildPlayers needs that to find
  // the last change before the end.
  const changes = Object.entries(teams).map(([tick, teamNum]) => ({ tick: Number(tick), teamNum }));
  const person = { steamId: '1', name: 'Zoë' };
  const player: ExtractedPlayer = { ...person, isBot: false, teamNum: 2, teams: changes, controlledBy: [] };
  // Nine others: it takes ten for halves of twelve rounds.
  const others = Array.from({ length: 9 }, (_, i) => ({
    ...player,
    steamId: `other ${i}`,
    teams: [{ tick: 0, teamNum: 2 }],
  }));
  // Holds indexes into the list of players; leaving out 0 makes the tested one absent from all
  // rounds.
  const present = new Set([...(isPresent ? [0] : []), 1, 2, 3, 4, 5, 6, 7, 8, 9]);
  expect(buildPlayers([player, ...others], rounds, present)[0]).toEqual({ ...person, ...expected });
});

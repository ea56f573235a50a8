/*
 * Checks when a demo's own rounds may replace the score that was last seen live. One invented
 * match of thirteen rounds serves all cases; each varies the live metadata or cuts rounds off the
 * demo, and names the new score, or null where the old one stays.
 */
import { expect, test } from 'vitest';
import type { ArtifactPlayer, ArtifactRound, ArtifactSummary } from '../../../../shared/records/artifact.ts';
import type { MatchMetadata } from '../../../../shared/records/sidecar.ts';
import { scoreByDemo } from './score-by-demo.ts';

/** The first player's team begins as CT and wins every round. */
const rounds = Array.from({ length: 13 }, (_, i): ArtifactRound => {
  const startTick = i * 1000;
  // Sides change after twelve rounds, so the first team wins rounds 1 to 12 as CT and round 13 as
  // T.
  const winner = i < 12 ? 'CT' : 'T';
  return { round: i + 1, startTick, freezeEndTick: startTick + 100, endTick: startTick + 999, winner };
});
const players = Array.from({ length: 10 }, (_, i): ArtifactPlayer => {
  const isFirst = i < 5;
  return { steamId: `${i + 1}`, name: `Player ${i + 1}`, teamNum: isFirst ? 2 : 3, startingSide: isFirst ? 'CT' : 'T' };
});
const summary: ArtifactSummary = { mapName: 'de_nuke', tickrate: 64, players, rounds, kills: [] };
const seen: MatchMetadata = {
  id: 'match',
  mapName: 'de_nuke',
  gameMode: 'competitive',
  playerTeam: 'T',
  ctScore: 0,
  tScore: 12,
  timestamp: 0,
};

test.each([
  { name: 'the last round was never counted', metadata: seen, expected: { ctScore: 0, tScore: 13 } },
  { name: 'the known score is final', metadata: { ...seen, tScore: 13 }, expected: null },
  { name: 'the match was given up', metadata: seen, played: 11, expected: null },
  {
    name: 'the demo has the player on the other side',
    metadata: { ...seen, playerTeam: 'CT' as const },
    expected: null,
  },
])('$name', ({ metadata, played, expected }) => {
  // Without played the slice ends at undefined and keeps all thirteen rounds; with 11 it drops the
  // last two.
  expect(scoreByDemo(metadata, { ...summary, rounds: rounds.slice(0, played) }, '1')).toEqual(expected);
});

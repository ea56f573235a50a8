/*
 * Checks synthesizeTimeline from two sides. A whole pretend match must give the same events, score
 * and start time as its live sidecar, once both are made comparable by `plain`. Small rounds made
 * by hand then pin down which kills lead to which events, above all for clutches, and the last
 * test leaves the player unknown.
 */
import { expect, test } from 'vitest';
import { playMatch } from '../../../../../test/pretend/match-maker/play-match.ts';
import { artifactOf } from '../../../../../test/pretend/match-maker/to-artifact.ts';
import { sidecarOf } from '../../../../../test/pretend/match-maker/to-sidecar.ts';
import type { ArtifactKill, ArtifactSummary } from '../../../../shared/records/artifact.ts';
import type { Side } from '../../../../shared/records/basics.ts';
import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import { wallMsForTick } from '../../../../shared/replay/demo-clock.ts';
import { renumberKnifeRound } from '../../library/sidecar/match-start.ts';
import { synthesizeTimeline } from './synthetic-timeline.ts';

const endMs = Date.UTC(2026, 0, 5, 19);

/** Clutches are left out: the match maker counts only those against two and more. */
const plain = (events: readonly MatchEvent[]) =>
  events
    .filter(({ type }) => !type.startsWith('clutch'))
    .map((event) => {
      // The game gives the knife round's winner a point until it starts again.
      const score = event.round === 0 && event.type === 'roundEnd' && { ctScore: 0, tScore: 0 };
      // Keys set to undefined are ignored by `toEqual`, so round times and player names aren't
      // compared.
      return { ...event, roundTimeSeconds: undefined, playerName: undefined, ...score };
    })
    .toSorted((a, b) => a.timestamp - b.timestamp || a.type.localeCompare(b.type));

/** Long enough for the teams to change sides. */
const played = playMatch({ rounds: 13 });
/**
 * Without the clouds, since the timeline needs no more than the summary.
 */
const summary = artifactOf(played, { clouds: false }) as ArtifactSummary;

test('a demo alone tells what a recording of the match would have told', () => {
  const [first, last] = [played.rounds[0]!, played.rounds.at(-1)!];
  const you = 3;
  const { steamId } = played.players[you]!;
  // The first frame falls on a whole millisecond, so that both round alike.
  const wholeEndMs = endMs + ((((last.endTick - first.startTick) * 1000) / 64) % 1);
  // `startMs` is the time of tick 0, set so that the last round ends at `wholeEndMs`. An end tick
  // of 64,000 would put it 1,000 seconds earlier.
  const clock = { startMs: wholeEndMs - (last.endTick * 1000) / 64, lagMs: 0 };
  const live = sidecarOf(played, clock, { you, fromTick: first.startTick });
  const timeline = synthesizeTimeline(summary, steamId, wholeEndMs);
  expect(plain(timeline.events)).toEqual(plain(renumberKnifeRound(live.events)));
  const { ctScore, tScore, playerTeam } = live.metadata!;
  const { videoStartTime } = live;
  expect(timeline).toMatchObject({ ctScore, tScore, playerTeam, videoStartTime, povSteamId: steamId });
  // With 0 digits, `toBeCloseTo` allows less than half a millisecond, which leaves room for the
  // rounded start time.
  expect(wallMsForTick(timeline.sync, last.endTick)).toBeCloseTo(wholeEndMs, 0);
});

/**
 * The id doubles as the name, so the kills below read as who felled whom.
 */
const player = (name: string, teamNum: number, startingSide: Side) => ({ steamId: name, name, teamNum, startingSide });
const kill = (tick: number, attackerSteamId: string | null, victimSteamId: string): ArtifactKill => ({
  round: 1,
  tick,
  attackerSteamId,
  victimSteamId,
  weapon: 'ak47',
  headshot: false,
});

// In the first case the mate falls at 200, which leaves `me` against `x` and `y`: a clutch against
// 2. The kill at 400 is the second, so it brings a `multiKill` as well, and the CT win ends the
// clutch. In the last case three fall on one tick without an attacker, and neither a death nor a
// clutch may come of it.
test.each<{ name: string; kills: ArtifactKill[]; winner?: Side; expected: string[] }>([
  {
    name: 'a clutch begins when the last team mate falls, and is won with the round',
    kills: [kill(200, 'x', 'mate'), kill(300, 'me', 'x'), kill(400, 'me', 'y')],
    expected: ['clutchStart against 2', 'kill', 'kill', 'multiKill', 'clutchWin'],
  },
  {
    name: 'a lost one',
    kills: [kill(200, 'x', 'mate'), kill(300, 'y', 'me')],
    winner: 'T',
    expected: ['clutchStart against 2', 'death', 'clutchLoss'],
  },
  {
    name: 'friendly fire is no kill, but a fall is a death',
    kills: [kill(200, 'me', 'mate'), kill(300, null, 'me')],
    winner: 'T',
    expected: ['clutchStart against 2', 'death', 'clutchLoss'],
  },
  {
    name: 'a field cleared by the game kills nobody',
    kills: [kill(200, null, 'me'), kill(200, null, 'mate'), kill(200, null, 'x')],
    expected: [],
  },
])('$name', ({ kills, winner = 'CT', expected }) => {
  // Two against two, so that one fallen mate is enough to leave `me` alone.
  const match: ArtifactSummary = {
    mapName: 'de_nuke',
    tickrate: 64,
    players: [player('me', 3, 'CT'), player('mate', 3, 'CT'), player('x', 2, 'T'), player('y', 2, 'T')],
    rounds: [{ round: 1, startTick: 100, freezeEndTick: 150, endTick: 900, endEventTick: 500, winner }],
    kills,
  };
  const { events } = synthesizeTimeline(match, 'me', endMs);
  // The clutch's size goes into the text so that it is compared along with the order.
  const told = events.map((event) =>
    event.type === 'clutchStart' ? `clutchStart against ${event.clutchSize}` : event.type,
  );
  // The round's own events frame every case, so the cases list just what lies between.
  expect(told).toEqual(['roundStart', 'freezetimeEnd', ...expected, 'roundEnd']);
});

test('without a known player there are only rounds', () => {
  // An id that no player has: fights are skipped, but the rounds still get their events.
  const timeline = synthesizeTimeline(summary, 'nobody', endMs);
  expect(timeline.povSteamId).toBeUndefined();
  expect(timeline.playerTeam).toBeUndefined();
  expect(timeline.events.filter(({ type }) => type === 'kill' || type === 'death')).toEqual([]);
});

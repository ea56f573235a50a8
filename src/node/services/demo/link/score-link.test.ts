/*
 * Plays a made-up match, turns it into both a demo summary and a recording's sidecar, and checks
 * that scoreLink brings the two together, while changed or foreign data gives null. Cases override
 * parts of that one pair, so each shows the effect of a single change. The interval rules and the
 * choice between several links are then tried on their own with small hand-made inputs.
 */
import { expect, test } from 'vitest';
import { playMatch } from '../../../../../test/pretend/match-maker/play-match.ts';
import { artifactOf } from '../../../../../test/pretend/match-maker/to-artifact.ts';
import { sidecarOf } from '../../../../../test/pretend/match-maker/to-sidecar.ts';
import type { ArtifactSummary } from '../../../../shared/records/artifact.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import { linkWindowMs } from '../tuning.ts';
import { checkRoundIntervals } from './check-intervals.ts';
import { dominantLink, type Link, type LinkMetrics, scoreLink } from './score-link.ts';

const clock = { startMs: Date.UTC(2026, 0, 5, 18) };
const played = playMatch({ rounds: 10 });
const summary = artifactOf(played, { clouds: false }) as ArtifactSummary;
const sidecar = sidecarOf(played, clock);
/**
 * Another seed gives a different match, with as many rounds.
 */
const other = artifactOf(playMatch({ seed: 2, rounds: 10 }), { clouds: false }) as ArtifactSummary;
/**
 * The recording is seen through the eyes of the first player, so `me` is the answer expected
 * wherever a link is made.
 */
const [me, mate] = summary.players.map(({ steamId }) => steamId) as [string, string];
/**
 * The time that scoreLink holds against the match end, so a case can be put exactly at the edge of
 * the window.
 */
const endMs = sidecar.metadata!.timestamp;

/**
 * Ticks and round numbers stay as they were, so the part looks like a demo that began late or
 * broke off. Kills outside the kept rounds go too, or they would count as fights of the demo.
 */
const partOf = (demo: ArtifactSummary, rounds: ArtifactSummary['rounds']): ArtifactSummary => ({
  ...demo,
  rounds,
  kills: demo.kills.filter(({ tick }) => tick >= rounds[0]!.startTick && tick <= rounds.at(-1)!.endTick),
});
/** Holds six of the player's sixteen kills and deaths. */
const lateDemo = partOf(summary, summary.rounds.slice(-6));
/**
 * Copies of the fights at times when the demo has none of them: they raise the number of fights
 * seen live without adding partners, which lowers the coverage.
 */
const elsewhere = (laterMs: number) =>
  sidecar.events
    .filter(({ type }) => type === 'kill' || type === 'death')
    .map((event) => ({ ...event, timestamp: event.timestamp + laterMs }));

type Case = { name: string; recording?: Partial<Sidecar>; demo?: ArtifactSummary; known?: string[]; timeMs?: number };

/**
 * Gives the link itself or null, not a boolean, so that callers can look into it. The sidecar is
 * overridden field by field at the top level only.
 */
const isLinked = ({ recording, demo = summary, known = [], timeMs }: Case) =>
  scoreLink({ videoPath: '/match.mkv', sidecar: { ...sidecar, ...recording } }, demo, timeMs, known);

// No case here gives a match end. The demo that breaks off has three rounds, thus two intervals,
// and so is linked only because the winners of its rounds agree.
test.each<Case>([
  { name: 'a recording of the match' },
  { name: 'one whose player only the app knows', recording: { matchContext: undefined }, known: [me] },
  { name: 'one by a player of that name', recording: { matchContext: { povPlayerName: summary.players[0]!.name } } },
  {
    name: 'one of several accounts',
    recording: { matchContext: undefined },
    known: [mate, me],
  },
  { name: 'maps written differently', demo: { ...summary, mapName: ' DE_MIRAGE ' } },
  { name: 'a demo that begins late', demo: lateDemo },
  { name: 'a demo that breaks off', demo: partOf(summary, summary.rounds.slice(1, 4)) },
])('$name is linked', (recording) => {
  // Where both `mate` and `me` are known, each is scored against the same events, and `me` has to
  // dominate.
  expect(isLinked(recording)).toMatchObject({ kind: 'link', povSteamId: me, sync: { quality: { grade: 'good' } } });
});

// Most cases break one condition of scoreLink. Two empty map names must not pass as equal, the
// other day lies one millisecond beyond the window, and swapped winners leave times and fights
// intact, so only the comparison of winners can refuse them.
test.each<Case>([
  { name: 'another match on the same map', demo: other },
  {
    name: 'a late demo that lacks most of what the player did meanwhile',
    demo: lateDemo,
    recording: { events: [...sidecar.events, ...elsewhere(20_000), ...elsewhere(-20_000)] },
  },
  { name: 'the same match on another map', demo: { ...summary, mapName: 'de_nuke' } },
  {
    name: 'a demo without a map',
    demo: { ...summary, mapName: '' },
    recording: { metadata: { ...sidecar.metadata!, mapName: '' } },
  },
  { name: 'a match without a recording', recording: { demoOnly: true } },
  { name: 'a player whom nobody knows', recording: { matchContext: undefined } },
  { name: 'somebody else', recording: { matchContext: { povPlayerSteamId: mate } } },
  { name: 'a match of another day', timeMs: endMs - linkWindowMs - 1 },
  {
    name: 'other winners',
    demo: {
      ...summary,
      rounds: summary.rounds.map((round) => ({ ...round, winner: round.winner === 'CT' ? 'T' : 'CT' })),
    },
  },
])('$name is not', (recording) => {
  expect(isLinked(recording)).toBeNull();
});

test('no part of another match is linked', () => {
  const { rounds } = other;
  // Starts at three rounds, as fewer give less than two intervals and could not be linked anyway.
  // Both the beginning and the end of the other match are tried at each length.
  for (let cut = 3; cut < rounds.length; cut++) {
    expect(isLinked({ name: '', demo: partOf(other, rounds.slice(0, cut)) })).toBeNull();
    expect(isLinked({ name: '', demo: partOf(other, rounds.slice(-cut)) })).toBeNull();
  }
});

test('a recording that has its replay keeps it', () => {
  const { sync } = isLinked({ name: '' })!;
  // It takes both the sync and the artifact's file name to count as linked, since the candidate
  // does not say whether its artifact can be read.
  const demo = { artifactFile: 'match.demo.json.gz', sync } as Sidecar['demo'];
  expect(isLinked({ name: '', recording: { demo } })).toMatchObject({ kind: 'already-linked' });
});

// Each number is how late a round's start was seen live. Two rounds give a single interval, which
// is refused before an overlap is even called short, hence no `shortOverlap` there.
test.each([
  { name: 'two rounds in common', lateMs: [0, 0], ok: false },
  { name: 'three tight ones', lateMs: [0, 300, 0], ok: true, shortOverlap: true },
  { name: 'three of which one is late', lateMs: [0, 1000, 0], ok: false, shortOverlap: true },
  { name: 'four, all coherent', lateMs: [0, 500, 0, 1200], ok: true },
  { name: 'four, two intervals tight', lateMs: [0, 100, 0, 5000], ok: true },
  { name: 'four, one tight', lateMs: [0, 100, 5000, 0], ok: false },
  { name: 'many, a few late', lateMs: [0, 0, 0, 0, 0, 0, 9000, 0, 0], ok: true },
])('intervals of $name', ({ lateMs, ok, shortOverlap = false }) => {
  // Rounds are 6400 ticks apart here and 100,000 ms apart in the events, which is the same at 64
  // ticks a second. That leaves `lateMs` as the only difference.
  const demoRounds = lateMs.map((_, i) => ({
    round: i + 1,
    startTick: i * 6400,
    freezeEndTick: i * 6400 + 640,
    endTick: i * 6400 + 6399,
  }));
  const events = lateMs.map((late, i) => ({
    type: 'roundStart' as const,
    round: i + 1,
    timestamp: i * 100_000 + late,
    playerTeam: 'CT' as const,
    ctScore: 0,
    tScore: 0,
  }));
  // The sync of the whole match is borrowed for its tickrate, round offset and anchor source.
  expect(checkRoundIntervals(events, demoRounds, { ...isLinked({ name: '' })!.sync })).toMatchObject({
    ok,
    shortOverlap,
  });
});

/**
 * dominantLink reads nothing but metrics. The medians and times left out here decide no order: the
 * sum of missing medians is NaN, which falls through to the times, and those count as equal.
 */
const linkWith = (metrics: Partial<LinkMetrics>) =>
  ({ metrics: { pairedEvents: 20, coherentIntervals: 9, totalIntervals: 9, eventCoverage: 1, ...metrics } }) as Link;

test('the best link counts only when nothing speaks for another', () => {
  const best = linkWith({ pairedEvents: 25 });
  expect(dominantLink([linkWith({}), best])).toBe(best);
  expect(dominantLink([linkWith({}), linkWith({})])).toBeNull();
  // The link with 25 pairs sorts first, but the other has 10 coherent intervals against its 9, and
  // that is enough to have neither.
  expect(dominantLink([linkWith({ coherentIntervals: 10 }), best])).toBeNull();
  expect(dominantLink([])).toBeNull();
});

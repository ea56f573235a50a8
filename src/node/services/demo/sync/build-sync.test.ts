/*
 * Checks buildSync against a match whose true times are known. One pretend match yields both the
 * demo's rounds and kills and the live events, so the wall-clock time of a tick can be computed
 * and compared with what the sync says. Each case of the table bends the events the way some
 * trouble would, and the expected time alike where that changes. Further tests feed LiveEvents
 * with posts, lay a foreign demo under the events, or leave one side empty.
 */
import { expect, test } from 'vitest';
import { playMatch } from '../../../../../test/pretend/match-maker/play-match.ts';
import { artifactOf } from '../../../../../test/pretend/match-maker/to-artifact.ts';
import { postsOf, wallMsOf } from '../../../../../test/pretend/match-maker/to-posts.ts';
import { sidecarOf } from '../../../../../test/pretend/match-maker/to-sidecar.ts';
import { seededRandom } from '../../../../../test/pretend/random.ts';
import type { GameState } from '../../../../shared/records/game-state.ts';
import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import { tickAtWallMs, wallMsForTick } from '../../../../shared/replay/demo-clock.ts';
import { createAppEvents } from '../../../app-events.ts';
import type { GamePost } from '../../capture/detection/game-post.ts';
import { LiveEvents } from '../../capture/live-events/live-events.ts';
import { GameStateStore } from '../../game/game-state-store.ts';
import { buildSync, type SyncInput } from './build-sync.ts';

const clock = { startMs: Date.UTC(2026, 0, 5, 18), lagMs: 0 };
const played = playMatch({ rounds: 14 });
const { players, rounds, kills = [], tickrate = 64 } = artifactOf(played, { clouds: false });
const me = players[0]!.steamId;
/**
 * Seeded, so that each run delays the events alike and the tight limits below hold or break the
 * same way.
 */
const random = seededRandom(7);
/** The game tells of a change within 50 ms, unless it was busy. */
const events = sidecarOf(played, clock).events.map((event) => ({
  ...event,
  timestamp: event.timestamp + Math.round(random() < 0.03 ? 400 * random() : 50 * random()),
}));
const [round5, round8, last] = [5, 8, 14].map((round) => rounds.find((each) => each.round === round)!);
const timeOf = (tick: number) => wallMsOf(clock, tick);
const since = (tick: number) => events.filter(({ timestamp }) => timestamp >= timeOf(tick));
const input: SyncInput = { events, demoRounds: rounds, demoKills: kills, tickrate, povSteamId: me, roster: players };

/**
 * What edit returns wins over the event's own fields. New objects are made, as the other cases
 * still read the shared events.
 */
const change = (edit: (event: MatchEvent) => Partial<MatchEvent>): MatchEvent[] =>
  events.map((event) => ({ ...event, ...edit(event) }) as MatchEvent);

type Case = {
  name: string;
  changes: Partial<SyncInput>;
  /** The wall-clock time of a tick, undefined where it wasn't recorded; as it was played when missing. */
  truth?(tick: number): number | undefined;
  /**
   * Demo round minus live round, 0 when left out. A knife round counted live as 1 makes the demo's
   * round 1 the live round 2, hence -1.
   */
  roundOffset?: number;
  anchors?: number[];
};

/** Steam stopped for 40 s in the middle of round 5. */
const cut = { atMs: Math.round(timeOf(round5!.freezeEndTick + 900)), lostMs: 40_000 };

const everyRound = rounds.map(({ round }) => round);

// The app that came in round 5 still gets an anchor for round 0, as a knife round keeps its anchor
// unseen. The other account isn't on the roster, so there too the player has to be found by their
// fights.
test.each<Case>([
  { name: 'a whole match', changes: {}, anchors: everyRound },
  { name: 'a match whose player nobody knows', changes: { povSteamId: undefined } },
  { name: 'a player who has another account now', changes: { povSteamId: '76561190000000000' } },
  {
    name: 'an app that came in round 5',
    changes: { events: since(round5!.startTick + 2000) },
    anchors: [0, ...everyRound.filter((round) => round >= 5)],
  },
  {
    name: 'a PC whose clock gains 50 ms in a quarter of an hour',
    changes: { events: change(({ timestamp }) => ({ timestamp: timestamp + (timestamp - clock.startMs) / 18_000 })) },
    // 900,000 ms divided by 18,000 is 50 ms. At 64 ticks a second that is about 0.0009 ms a tick,
    // inside the 0.002 that fitClocks allows.
    truth: (tick) => timeOf(tick) + (timeOf(tick) - clock.startMs) / 18_000,
  },
  {
    name: 'a recording with a hole of three minutes between rounds 7 and 8',
    changes: {
      events: change(({ timestamp }) => ({
        timestamp: timestamp - (timestamp >= timeOf(round8!.startTick) ? 180_000 : 0),
      })),
    },
    truth: (tick) => timeOf(tick) - (tick >= round8!.startTick ? 180_000 : 0),
  },
  {
    name: 'a recording that was cut within a round',
    changes: {
      events: change(({ timestamp }) => ({
        timestamp: timestamp - Math.max(0, Math.min(timestamp - cut.atMs, cut.lostMs)),
      })),
      videoCuts: [cut],
    },
    // An event 10 s after the cut loses min(10,000, 40,000) ms and lands on atMs, where
    // onRunningClock drops it; one 50 s after it lands 10 s after the cut. Ticks within the lost
    // time have no true time at all.
    truth(tick) {
      if (timeOf(tick) <= cut.atMs) return timeOf(tick);
      return timeOf(tick) < cut.atMs + cut.lostMs ? undefined : timeOf(tick) - cut.lostMs;
    },
  },
  {
    name: 'live events that counted the knife round',
    changes: {
      events: change(({ timestamp, round }) => ({ round: timestamp < timeOf(rounds[1]!.startTick) ? 1 : round + 1 })),
    },
    roundOffset: -1,
  },
  {
    name: 'the start of round 1 never seen',
    changes: {
      events: events.filter(
        ({ type, timestamp }) =>
          !(
            /roundStart|freezetimeEnd/.test(type) &&
            timestamp >= timeOf(rounds[1]!.startTick) &&
            timestamp < timeOf(rounds[2]!.startTick)
          ),
      ),
    },
    anchors: everyRound,
  },
  {
    name: 'a game that hung while round 5 began',
    changes: {
      events: change(({ type, round, timestamp }) => ({
        timestamp: timestamp + (round === 5 && type === 'roundStart' ? 9000 : 0),
      })),
    },
  },
  {
    name: 'a round that was seen only at its start',
    changes: { events: events.filter(({ round, type }) => round < 14 || type === 'roundStart') },
    anchors: everyRound,
  },
])('$name lies within a frame of the truth', ({ changes, truth = timeOf, roundOffset = 0, anchors }) => {
  const { sync, povSteamId } = buildSync({ ...input, ...changes });
  expect(povSteamId).toBe(me);
  expect(sync).toMatchObject({ roundOffset, quality: { grade: 'good' } });
  if (anchors) expect(sync!.anchors.map(({ round }) => round)).toEqual(anchors);
  // The knife round may be anchored without having been seen, so the check begins at the first
  // anchored round above 0.
  const covered = rounds.find(({ round }) => round === sync!.anchors.find((anchor) => anchor.round > 0)!.round)!;
  const errors: number[] = [];
  for (let tick = covered.startTick; tick < last!.endTick; tick += 100) {
    const trueMs = truth(tick);
    if (trueMs === undefined) continue;
    errors.push(Math.abs(wallMsForTick(sync!, tick) - trueMs));
    // And back: the tick under the playhead. A hole that nobody told of hides some.
    if (changes.videoCuts) expect(Math.abs(tickAtWallMs(sync!, trueMs) - tick)).toBeLessThan(2);
  }
  // A frame at 60 a second is about 16.7 ms, though single events come up to 50 ms late and a few
  // up to 400: only the fit over many of them gets this close.
  expect(Math.max(...errors)).toBeLessThan(1000 / 60);
});

test('the posts of a game that reports four times a second are good enough', () => {
  const live: MatchEvent[] = [];
  const state: GameState = new GameStateStore({ appEvents: createAppEvents() }).getState();
  const liveEvents = new LiveEvents({
    gameState: { getState: () => state, setState: (changes) => Object.assign(state, changes) },
    eventsFile: { add: (seen) => void live.push(...seen) },
    log: { debug() {}, info() {}, warn() {}, error: console.error },
  });
  for (const { atMs, payload } of postsOf(played, clock)) liveEvents.see(payload as GamePost, atMs);
  const { sync } = buildSync({ ...input, events: live });
  expect(sync!.quality).toMatchObject({ grade: 'good', pairedEvents: expect.toSatisfy((count) => count > 10) });
  // Round starts are held to 100 ms rather than to a frame, as posts that come 250 ms apart tell
  // less exactly when something happened.
  const errors = rounds.map(({ startTick }) => Math.abs(wallMsForTick(sync!, startTick) - timeOf(startTick)));
  expect(Math.max(...errors)).toBeLessThan(100);
});

test('another match on the same map is nobody’s to watch', () => {
  const other = artifactOf(playMatch({ seed: 2, rounds: 6 }), { clouds: false });
  const built = buildSync({ ...input, demoRounds: other.rounds, demoKills: other.kills! });
  // The roster is still that of the first match, so the player is returned although the demo isn't
  // theirs.
  expect(built).toEqual({ povSteamId: me, failReason: 'the demo shows another match' });
});

test.each([
  { name: 'no events', changes: { events: [] }, failReason: 'no round was seen live' },
  { name: 'no rounds', changes: { demoRounds: [] }, failReason: 'the demo has no rounds' },
])('$name say why there is no sync, and keep the player', ({ changes, failReason }) => {
  // The player is looked up before either check, which is why both failures still name them.
  expect(buildSync({ ...input, ...changes })).toEqual({ povSteamId: me, failReason });
});

/*
 * Checks how the snapshot of a demo is built, synchronised again and rebuilt for another player.
 * One pretend match of four rounds is turned into both an artifact and a sidecar, so the live
 * events and the demo tell of the same kills and must line up. The tests share these fixtures and
 * spread them into changed copies instead of altering them.
 */
import { expect, test } from 'vitest';
import { playMatch } from '../../../../../test/pretend/match-maker/play-match.ts';
import { artifactOf } from '../../../../../test/pretend/match-maker/to-artifact.ts';
import { sidecarOf } from '../../../../../test/pretend/match-maker/to-sidecar.ts';
import type { ArtifactKill, ArtifactSummary } from '../../../../shared/records/artifact.ts';
import type { DemoJob } from '../../../../shared/records/demo-job.ts';
import type { Note } from '../../../../shared/records/note.ts';
import { repairEvents } from '../../library/sidecar/repair-events.ts';
import { demoOnlySidecar } from '../timeline/demo-only-match.ts';
import { synthesizeTimeline } from '../timeline/synthetic-timeline.ts';
import { buildDemoSnapshot, rebuildDemoOnly, resyncSnapshot, snapshotOf } from './demo-snapshots.ts';
import { povFightsOf } from './pov-fights.ts';

const clock = { startMs: Date.UTC(2026, 0, 5, 18), lagMs: 0 };
const played = playMatch({ rounds: 4 });
const summary = artifactOf(played, { clouds: false }) as ArtifactSummary;
const { events, matchContext } = sidecarOf(played, clock);
/**
 * The trade test needs these two in one team, and the last player but one in the other.
 */
const [me, mate] = summary.players.map(({ steamId }) => steamId) as [string, string];
const artifact = { artifactPath: '/library/match.demo.json.gz', now: 7 };
const job: DemoJob = {
  jobId: '1',
  videoPath: '/library/match.mkv',
  source: 'manual',
  sourceMatchId: 'local-match.dem',
  demoUrl: 'https://demos/1.dem',
  demoFilePath: '/downloads/match.dem',
  localDemo: true,
  stage: 'enrich',
  enqueuedAt: 0,
};
/**
 * What a recording knows by itself: its events and whose eyes it shows.
 */
const seen = { sidecarEvents: events, sidecarPovSteamId: matchContext!.povPlayerSteamId };

test('a snapshot holds what the player did, on the clock of the video', () => {
  const { snapshot, syncFailReason } = buildDemoSnapshot({ job, summary, ...artifact, ...seen });
  expect(syncFailReason).toBeUndefined();
  expect(snapshot).toMatchObject({ povSteamId: me, artifactFile: 'match.demo.json.gz', capturedAt: 7 });
  const kills = events.filter(({ type }) => type === 'kill');
  expect(kills.length).toBeGreaterThan(0);
  // A tick is coarser than the clock of the events: at 64 per second it lasts about 16 ms, so 50
  // ms leaves room for some three ticks.
  for (const { timestamp } of kills) {
    expect(snapshot.povKills.some(({ wallMs }) => Math.abs(wallMs - timestamp) < 50)).toBe(true);
  }
  // The same events lead to the same clock, so even capturedAt stays as it was. Without events no
  // clock is found, and null tells the caller to keep the snapshot it has.
  expect(resyncSnapshot(snapshot, summary, { sidecarEvents: events })).toEqual(snapshot);
  expect(resyncSnapshot(snapshot, summary, { sidecarEvents: [] })).toBeNull();
});

test('the library finds nothing to correct in what its demo confirms', () => {
  const { snapshot: demo } = buildDemoSnapshot({ job, summary, ...artifact, ...seen });
  const repaired = repairEvents({ events, demo, matchContext });
  expect(repaired).toMatchObject({ knifeRepair: null, killCorrection: null });
  // Round 0 has a start of its own before the four rounds that were played.
  expect(repaired.events.filter(({ type }) => type === 'roundStart').map(({ round }) => round)).toEqual([
    0, 1, 2, 3, 4,
  ]);
});

// The base job is a local file that the app doesn't manage, and each row changes only what matters
// to it. An undefined in the expected values demands that the field has no value.
test.each([
  { name: "the user's own file", change: {}, expected: { localDemoPath: '/downloads/match.dem', demoUrl: undefined } },
  { name: 'a file of the app', change: { managedDemo: true }, expected: { localDemoPath: undefined } },
  {
    name: 'a download from Valve',
    change: { source: 'valve' as const, localDemo: false },
    expected: { localDemoPath: undefined, demoUrl: 'https://demos/1.dem' },
  },
  { name: 'one from FACEIT', change: { source: 'faceit' as const }, expected: { demoUrl: undefined } },
])('where to get the demo again: $name', ({ change, expected }) => {
  // An empty sync is enough here, since neither field depends on the clock or the player.
  const { localDemoPath, demoUrl } = snapshotOf({ ...job, ...change }, summary, {}, artifact);
  expect({ localDemoPath, demoUrl }).toMatchObject(expected);
});

test('a death is traded when a team mate kills the killer in time', () => {
  // Both kills lie in round 1, so only the ticks and the teams can make the difference.
  const kill = (tick: number, attackerSteamId: string, victimSteamId: string): ArtifactKill => {
    return { round: 1, tick, attackerSteamId, victimSteamId, weapon: 'ak47', headshot: false };
  };
  const enemy = summary.players.at(-1)!.steamId;
  // Without a clock povFightsOf would answer with empty lists. The end of the match can be 0, as
  // trades are judged by ticks alone.
  const { sync } = synthesizeTimeline(summary, me, 0);
  const isTradedBy = (killer: string, tick: number) => {
    const kills = [kill(100, enemy, me), kill(tick, killer, enemy)];
    return povFightsOf({ kills, players: summary.players }, me, sync).povDeaths[0]!.traded;
  };
  expect(isTradedBy(mate, 200)).toBe(true);
  // The death is at tick 100 and the window is five seconds of 64 ticks, 320 in all. Tick 421 is
  // therefore one too late.
  expect(isTradedBy(mate, 100 + 5 * 64 + 1)).toBe(false);
  // Here the killer falls to someone of the other team, which avenges nobody.
  expect(isTradedBy(summary.players.at(-2)!.steamId, 200)).toBe(false);
});

test('a match without a recording is shown through other eyes, and its notes stay in place', () => {
  const endMs = clock.startMs + 1_000_000;
  const timeline = synthesizeTimeline(summary, me, endMs);
  const sidecar = demoOnlySidecar(summary, timeline, snapshotOf(job, summary, timeline, artifact), endMs);
  const note = { timestamp: 60 } as Note;
  // Made by a version that began two seconds later.
  const before = {
    ...sidecar,
    videoStartTime: timeline.videoStartTime + 2000,
    notes: [note, { ...note, timestamp: 1 }],
  };

  // The former video began 2 s later, so each moment lies 2 s further into the new one: the note
  // at 60 goes to 62 and the one at 1 to 3.
  const after = rebuildDemoOnly(before, summary, mate);
  expect(after).toMatchObject({
    matchContext: { povPlayerSteamId: mate },
    videoStartTime: timeline.videoStartTime,
    notes: [{ timestamp: 62 }, { timestamp: 3 }],
    demo: { povSteamId: mate, artifactFile: 'match.demo.json.gz' },
  });
  expect(after.events).not.toEqual(before.events);
  // A player who isn't in the match leaves no point of view, and the former one must not linger.
  expect(rebuildDemoOnly(before, summary, 'nobody')).not.toHaveProperty('matchContext');
  // Without metadata and a synchronised demo there is nothing to rebuild from, so the sidecar
  // comes back unchanged.
  expect(rebuildDemoOnly({ events: [] }, summary, me)).toEqual({ events: [] });
});

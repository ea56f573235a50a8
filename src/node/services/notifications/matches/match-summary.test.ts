/*
 * Checks the choice of highlights and the texts built from them. Small builders make events at
 * given seconds of a video, which become sidecars and then summaries. The first table compares
 * highlights in their final order, and the later tests reuse four fixed matches to cover single,
 * several, first-ever and replay announcements.
 */
import { expect, test } from 'vitest';
import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import { matchHighlights } from './match-highlights.ts';
import { matchReadyText, matchSummary, replayReadyText } from './match-summary.ts';

/**
 * Start of the video in wall-clock time. Adding a second times 1000 gives a timestamp that the
 * code turns back into that second.
 */
const startMs = 1_790_000_000_000;

/** The player's kills of a round, at these seconds of the video. */
function kills(round: number, ...seconds: number[]): MatchEvent[] {
  return seconds.map((second, i) => ({
    type: 'kill',
    timestamp: startMs + second * 1000,
    round,
    playerName: 'Zoë',
    weapon: 'ak47',
    isHeadshot: false,
    roundKillCount: i + 1,
  }));
}
const clutch = (type: 'clutchStart' | 'clutchWin', round: number, second: number, clutchSize: number): MatchEvent => ({
  type,
  timestamp: startMs + second * 1000,
  round,
  playerName: 'Zoë',
  clutchSize,
  enemiesAlive: clutchSize,
});
/**
 * `rest` is spread last, so a case can replace any field, such as adding a demo or metadata.
 */
const sidecarOf = (events: MatchEvent[], rest: Partial<Sidecar> = {}): Sidecar => ({
  videoStartTime: startMs,
  matchContext: { povPlayerName: 'Zoë' },
  events,
  ...rest,
});
/**
 * `how` holds just the flags a case is about. The cast spares it the other fields of a demo kill.
 */
const povKill = (round: number, second: number, how: object) =>
  ({ round, wallMs: startMs + second * 1000, ...how }) as never;

// The expected order follows the weights. In the first case the ace (100) leads the 4K (80), the
// two 2Ks tie at 20 so round 4 precedes round 1, and round 3 with its single kill is absent. In
// the second, round 7 prefers the 1v3 (70) to the 3K (60), while round 6 prefers the 3K to the 1v2
// (45). In the last, round 4 keeps the no-scope through smoke (42) over the plain one (40).
test.each<{ name: string; sidecar: Sidecar; want: string[] }>([
  {
    name: 'kills by their number, the later round first',
    sidecar: sidecarOf([
      ...kills(1, 1, 2),
      ...kills(2, 10, 11, 12, 13, 14),
      ...kills(3, 20),
      ...kills(4, 30, 31),
      ...kills(5, 40, 41, 42, 43),
    ]),
    want: ['Ace in round 2 10-14', '4K in round 5 40-43', '2K in round 4 30-31', '2K in round 1 1-2'],
  },
  {
    name: 'one a round, and a clutch from its beginning',
    sidecar: sidecarOf([
      ...kills(6, 50, 60, 61),
      clutch('clutchStart', 6, 55, 2),
      clutch('clutchWin', 6, 62, 2),
      ...kills(7, 70, 80, 81),
      clutch('clutchStart', 7, 75, 3),
      clutch('clutchWin', 7, 82, 3),
    ]),
    want: ['Won a 1v3 in round 7 80-81', '3K in round 6 50-61'],
  },
  {
    name: 'not those of others, of the knife round, or that a repair has guessed',
    sidecar: sidecarOf([
      ...kills(0, 1, 2, 3),
      ...kills(1, 10, 11).map((kill) => ({ ...kill, derived: true as const })),
      ...kills(2, 20, 21, 22).map((kill) => ({ ...kill, playerName: 'Bob' }) as MatchEvent),
    ]),
    want: [],
  },
  {
    name: 'feats that only the demo knows',
    sidecar: sidecarOf([], {
      demo: {
        players: [],
        povKills: [
          povKill(3, 9, { throughSmoke: true }),
          povKill(4, 12, { noscope: true }),
          povKill(4, 13, { noscope: true, throughSmoke: true }),
        ],
      } as never,
    }),
    want: ['No-scope through smoke 13-13', 'Kill through smoke 9-9'],
  },
])('highlights: $name', ({ sidecar, want }) => {
  const found = matchHighlights(sidecar, 'Zoë').map(({ title, start, end }) => `${title} ${start}-${end}`);
  expect(found).toEqual(want);
});

/**
 * The player is on T, so 9 for CT and 13 for T must read as 13–9, own score first.
 */
const match = (mapName: string, endedAt: number, events: MatchEvent[] = []) =>
  matchSummary(
    `/library/${mapName}.mkv`,
    sidecarOf(events, {
      metadata: { id: `${mapName} id`, mapName, ctScore: 9, tScore: 13, playerTeam: 'T', timestamp: endedAt },
    }),
  );
/**
 * The ace starts at second 100, hence the target time of 95 in the tests below.
 */
const nuke = match('de_nuke', 3, kills(12, 100, 101, 102, 103, 104));
const dust = match('de_dust2', 4);
const train = match('de_train', 1);
/**
 * Has neither metadata nor a video start: no map, score, line or highlight, an end time of 0, and
 * its path in place of an id.
 */
const unknown = matchSummary('/library/x.mkv', { events: [] });

test('a saved match is announced by its best moment', () => {
  expect(matchReadyText([nuke], false)).toEqual({
    title: 'Nuke 13–9',
    lines: ['You went 5–0', 'Ace in round 12. Click to watch it.'],
    target: { videoId: 'de_nuke id', time: 95 },
  });
  expect(matchReadyText([unknown], true)).toEqual({
    title: 'Your first match is ready',
    lines: ['Click to watch it.'],
    target: { videoId: '/library/x.mkv', time: undefined },
  });
  // Names go by end time, newest first: 4, 3 and 1. The unknown match, at 0, comes last and falls
  // into "1 more". The target is still Nuke, since only it has a highlight.
  expect(matchReadyText([train, nuke, dust, unknown], false)).toEqual({
    title: '4 matches ready to review',
    lines: [
      'Dust 2 13–9 · Nuke 13–9 · Train 13–9 and 1 more',
      'Your best was an ace on Nuke, round 12. Click to watch it.',
    ],
    target: { videoId: 'de_nuke id', time: 95 },
  });
  // Neither match has a highlight, so the target falls back to the newest, whatever the order they
  // were passed in.
  expect(matchReadyText([train, dust], true)).toMatchObject({
    title: 'Your first 2 matches are ready',
    lines: ['Dust 2 13–9 · Train 13–9', 'Click to watch the newest one.'],
    target: { videoId: 'de_dust2 id' },
  });
});

test('so is a finished replay', () => {
  expect(replayReadyText(nuke)).toMatchObject({
    title: "Nuke's 2D replay is ready",
    body: '13–9. Ace in round 12. Click to watch it.',
  });
  // Without a highlight the body describes the replay itself.
  expect(replayReadyText(unknown)).toMatchObject({
    title: 'Your 2D replay is ready',
    body: 'Every round from above, with everyone on the map. Click to open it.',
  });
});

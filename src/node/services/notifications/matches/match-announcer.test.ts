/*
 * Drives a `MatchAnnouncer` with fake timers and hand-made dependencies that record what it shows,
 * opens and logs. Tests emit saves and game states through real app events, then move the clock
 * past the announcer's pause. One test follows a whole session up to the click on its
 * notification, the other covers what happens right after the game was closed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { GameState } from '../../../../shared/records/game-state.ts';
import type { Settings } from '../../../../shared/records/settings.ts';
import { createAppEvents } from '../../../app-events.ts';
import type { NotificationRequest } from '../show-notification.ts';
import { MatchAnnouncer } from './match-announcer.ts';

/**
 * Also what `now()` answers, so a saved match ended 0 ms ago and its source counts as `live`.
 */
const endedAt = 1_790_000_000_000;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

type Situation = { saveCount?: number; inMatch?: boolean; inFront?: boolean; hidden?: boolean; settings?: Settings };

function setUp({ saveCount = 0, inMatch = false, inFront = false, hidden = false, settings = {} }: Situation = {}) {
  // The announcer reads this object through closures, so a test can change a field midway and the
  // next look sees it.
  const now = { saveCount, inMatch, cs2Running: true };
  const shown: NotificationRequest[] = [];
  const opened: unknown[] = [];
  const lines: string[] = [];
  const write = (line: string) => void lines.push(line);
  const appEvents = createAppEvents();
  const announcer = new MatchAnnouncer({
    appEvents,
    settings: { getSettings: () => settings },
    gameState: { isInLiveMatch: () => now.inMatch, getState: () => now },
    saveCount: () => now.saveCount,
    async readMatch(videoPath) {
      // Stands for a match that has vanished between its save and the announcement.
      if (videoPath.includes('gone')) return null;
      // The markup in the map name shows whether the toast's XML is escaped while the plain body
      // stays as it is.
      const metadata = { id: videoPath, mapName: 'de_<i>x', ctScore: 13, tScore: 9, timestamp: endedAt };
      const kill = { type: 'kill', round: 3, playerName: 'Zoë', weapon: '', isHeadshot: false } as const;
      // Two kills in round 3, at seconds 10 and 20, make a "2 kills" highlight that starts at 10
      // and has its picture at 20.
      const events = [10, 20].map((second) => ({ ...kill, timestamp: endedAt + second * 1000, roundKillCount: 1 }));
      return { metadata: { ...metadata, playerTeam: 'CT' }, videoStartTime: endedAt, events };
    },
    // More than the matches announced here, so none of them counts as the first ever.
    matchCount: async () => 7,
    takePicture: async (_path, second) => `/pictures/${second}.jpg`,
    window: { isInFront: () => inFront, openMatch: (...args) => void opened.push(args) },
    mayOpen: !hidden,
    // `push` answers the new length, so this is true for each request.
    showNotification: (request) => shown.push(request) > 0,
    now: () => endedAt,
    log: { debug: write, info: write, warn: write, error: write },
  });
  announcer.start();
  const save = (videoPath: string) =>
    appEvents.emit('matchSaved', { videoPath, gameStartTime: endedAt - 1, gameEndTime: endedAt });
  const setGame = (cs2Running: boolean) => {
    now.cs2Running = cs2Running;
    appEvents.emit('stateChanged', { cs2Running } as GameState);
  };
  // The announcer must have seen the game running before a later `setGame(false)` can count as
  // closing it.
  setGame(true);
  return { now, shown, opened, lines, save, setGame, announcer };
}

test('matches of one session are announced together, once nothing is being saved or played', async () => {
  const { now, shown, opened, save, setGame, announcer } = setUp({ saveCount: 1, inMatch: true });
  save('a');
  save('gone');
  await vi.advanceTimersByTimeAsync(20_000);
  now.saveCount = 0;
  save('b');
  await vi.advanceTimersByTimeAsync(20_000);
  expect(shown).toEqual([]);
  // During a live match the announcer doesn't poll. It drops its timer and relies on the next
  // state event.
  expect(vi.getTimerCount()).toBe(0);
  now.inMatch = false;
  // The running flag stays the same. The event alone is enough, because matches are pending and
  // the live match is over.
  setGame(true);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(shown).toHaveLength(1);
  const [{ toastXml, onClick, ...notice }] = shown as [NotificationRequest];
  expect(notice).toEqual({
    kind: 'match_ready',
    title: '2 matches ready to review',
    body: '<i>x 13–9 · <i>x 13–9\nYour best was 2 kills on <i>x, round 3. Click to watch it.',
    props: {
      trigger: 'match_saved',
      matches: 2,
      has_image: true,
      highlight: 'kills',
      first_ever: false,
      sources: ['live'],
    },
  });
  expect(toastXml).toContain('on &lt;i&gt;x, round 3');
  expect(toastXml).toContain('file:///pictures/20.jpg');
  await onClick!();
  // Both matches weigh the same, so the first one saved stays the best. Its highlight starts at
  // 10, and the target lies 5 seconds earlier.
  expect(opened).toEqual([[{ videoId: 'a', time: 5 }, false]]);
  announcer.stop();
});

test.each<{ name: string; situation: Situation; opens: boolean; notifies: boolean }>([
  { name: 'opens at its match', situation: {}, opens: true, notifies: false },
  {
    name: 'only tells where the user wants no more',
    situation: { settings: { openAfterSession: false } },
    opens: false,
    notifies: true,
  },
  { name: 'stays hidden in a hidden instance', situation: { hidden: true }, opens: false, notifies: true },
  { name: 'says nothing while it is looked at', situation: { inFront: true }, opens: false, notifies: false },
])('after the game was closed, the app $name', async ({ situation, opens, notifies }) => {
  const { shown, opened, save, setGame } = setUp(situation);
  setGame(false);
  save('a');
  // Longer than the announcer's pause of 2 seconds after a save.
  await vi.advanceTimersByTimeAsync(3000);
  expect([opened.length > 0, shown.length > 0]).toEqual([opens, notifies]);
});

/*
 * Covers three promises others rely on: who owns the published bridge, what a bridge answers
 * before there is a pen, and when a view is sent to a live session. Bridge and pen are bare
 * objects where only identity or one method counts, while the scoreboard and view model are real.
 * Calls to the room are collected in an array, so a test can count them and look inside.
 */
import { expect, test } from 'vitest';
import { VideoHolder } from '../playback/video-holder.ts';
import { FollowedValue } from './followed-value.ts';
import { type LiveRoom, type Scoreboard, sendLiveView } from './live-view.ts';
import { type BridgeHolder, createPlayerBridge, type Pen, type PlayerBridge, publishBridge } from './player-bridge.ts';
import { ReplayViewModel } from './replay-view.ts';

test('a page that closes leaves the bridge of the next one alone', () => {
  const holder: BridgeHolder = { current: null };
  // Empty objects will do, since publishBridge only compares the two and calls nothing on them.
  const [first, second] = [{}, {}] as PlayerBridge[];
  const closeFirst = publishBridge(holder, first!);
  const closeSecond = publishBridge(holder, second!);
  // The holder already has the second bridge, so closing the first must change nothing. Only the
  // second's own closing empties it.
  closeFirst();
  expect(holder.current).toBe(second);
  closeSecond();
  expect(holder.current).toBeNull();
});

test('a bridge has answers before anything can be drawn, and no strokes are none', () => {
  let pen: Pen | undefined;
  const scoreboard = new FollowedValue<Scoreboard>({ visible: false, tab: 'live' });
  const bridge = createPlayerBridge({
    holder: new VideoHolder(),
    replayView: new ReplayViewModel({ capture() {} }),
    scoreboard,
    clock: () => ({ sync: null, videoStartTime: 0, nudgeMs: 0 }),
    pen: () => pen,
  });
  expect([bridge.isDrawMode(), bridge.getDrawStrokes()]).toEqual([false, null]);
  // The bridge made above calls its `pen` function on each question, so this assignment reaches it
  // without a new bridge. Its empty stroke list then has to come out as null.
  pen = { getStrokes: () => [] } as unknown as Pen;
  expect(bridge.getDrawStrokes()).toBeNull();
  const seen: Scoreboard[] = [];
  // Subscribing to the scoreboard doesn't call the listener with the present state, so the one
  // entry expected below comes from the change.
  bridge.subscribeScoreboardChange((state) => seen.push(state));
  bridge.applyScoreboardState(true, 'match');
  expect(seen).toEqual([{ visible: true, tab: 'match' }]);
});

test.each([
  { name: 'leads', leads: true, reclaims: false, sent: 1 },
  { name: 'takes control back', leads: false, reclaims: true, sent: 1 },
  { name: 'follows', leads: false, reclaims: false, sent: 0 },
])('a live session sees the view of who $name', ({ leads, reclaims, sent }) => {
  const views: unknown[] = [];
  const room: LiveRoom = {
    isLeaderFor: () => leads,
    reclaimControlFor: () => reclaims,
    getSummary: () => ({ studentTheirViewReady: 'rendered' }),
    getState: () => ({ view: 'before' }),
    sendView: (view) => views.push(view),
  };
  const shown = {
    mode: '2d',
    povSteamId: '7',
    scoreboard: { visible: true, tab: 'live' },
    hasTheirView: false,
  } as const;
  sendLiveView(room, { ...shown, videoPath: '/a.mkv' });
  // Without a path nothing is sent, even by a leader, so the count stays at 1 and not 2.
  sendLiveView(room, { ...shown, videoPath: undefined });
  expect(views).toHaveLength(sent);
  if (sent) expect(views[0]).toMatchObject({ theirViewAllowed: true, prevView: 'before', scoreboardVisible: true });
});

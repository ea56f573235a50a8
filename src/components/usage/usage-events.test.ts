/*
 * Runs the event counter on a fake clock with a spy as its sender, so batching, flushing and
 * timestamps can be checked without waiting. The account number conversion is tested here too.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { steamId64Of } from './steam-id-64.ts';
import { UsageEvents } from './usage-events.ts';

// Date.now() starts at 1000 as well, which is why the first batch below carries 1000 and one begun
// 40 s later 41,000.
beforeEach(() => void vi.useFakeTimers({ now: 1000 }));
afterEach(() => void vi.useRealTimers());

function start() {
  const send = vi.fn();
  return { send, usage: new UsageEvents({ send, now: () => Date.now() }) };
}

test('frequent events go out once a minute, counted, with the last figures and the first time', () => {
  const { send, usage } = start();
  usage.capture('TIMELINE_ZOOMED', { rounds: 3, method: 'wheel' });
  vi.advanceTimersByTime(40_000);
  // Joins the first batch although the order and `rounds` differ: the key sorts its entries and
  // leaves numbers out. The 8 then replaces the 3.
  usage.capture('TIMELINE_ZOOMED', { method: 'wheel', rounds: 8 });
  usage.capture('TIMELINE_ZOOMED', { method: 'key', rounds: 8 });
  expect(send).not.toHaveBeenCalled();
  // Completes 60 s since the first capture. The `key` batch is only 20 s old but leaves on the
  // same timer.
  vi.advanceTimersByTime(20_000);
  expect(send.mock.calls.flat()).toEqual([
    { event: 'timeline_zoomed', properties: { method: 'wheel', rounds: 8, count: 2 }, timeMs: 1000 },
    { event: 'timeline_zoomed', properties: { method: 'key', rounds: 8, count: 1 }, timeMs: 41_000 },
  ]);
  // The flush sends this as the third call and clears the timer, so another minute adds nothing.
  usage.capture('TIMELINE_ZOOMED');
  usage.flush();
  vi.advanceTimersByTime(60_000);
  expect(send).toHaveBeenCalledTimes(3);
});

test('other events go out at once, with what is registered', () => {
  const { send, usage } = start();
  usage.register({ default_player_view: '2d' });
  usage.capture('NOTE_DELETED');
  usage.captureAtOnce('VIDEO_PLAY', { via: 'key' });
  expect(send.mock.calls.flat()).toEqual([
    { event: 'note_deleted', properties: { default_player_view: '2d' } },
    { event: 'video_play', properties: { default_player_view: '2d', via: 'key' }, atOnce: true },
  ]);
});

// 39734273 + 76561197960265728 = 76561198000000001. An id already in the long form, or one with
// other characters than digits, comes back unchanged.
test.each([
  ['76561198000000001', '76561198000000001'],
  ['39734273', '76561198000000001'],
  ['STEAM_0:1:19867136', 'STEAM_0:1:19867136'],
])('the Steam id %s is %s', (id, expected) => {
  expect(steamId64Of(id)).toBe(expected);
});

import { expect, test, vi } from 'vitest';
import type { DemoSync } from '../../../shared/records/demo-snapshot.ts';
import { DeadTimeSkipper, deadTimeSpans } from './dead-time.ts';
import { holdToFastForward } from './hold-to-fast-forward.ts';
import { playClock } from './play-clock.ts';
import { playableAddress } from './video-source.ts';

const povId = '0F8FAD5B-D9CB-469F-A165-70867728950E';

test.each([
  { source: String.raw`file://C:\Matches\1 #2.mkv`, address: 'file-stream://file://C:/Matches/1 %232.mkv' },
  { source: `file:///povs/pov_${povId}.m3u8`, address: `team-stream://${povId.toLowerCase()}/pov.mp4` },
  { source: String.raw`blob:a\b`, address: 'blob:a/b' },
])('$source is played from $address', ({ source, address }) => {
  expect(playableAddress(source)).toBe(address);
});

function heldVideo(paused: boolean) {
  const video = {
    paused,
    playbackRate: 1.5,
    volume: 0.7,
    play: vi.fn(async () => void (video.paused = false)),
    pause: vi.fn(() => void (video.paused = true)),
  };
  let start = () => {};
  const hold = holdToFastForward({
    readVideo: () => video,
    rate: 4,
    onFastForward() {},
    scheduler: {
      after(ms, run) {
        expect(ms).toBe(300);
        start = run;
        return () => (start = () => {});
      },
    },
  });
  return { video, hold, wait: () => start() };
}

test.each([true, false])('a short press plays or pauses, a long one leaves all as it was (paused: %s)', (paused) => {
  const { video, hold, wait } = heldVideo(paused);
  hold.press();
  hold.release();
  expect(video.paused).toBe(!paused);
  hold.press();
  hold.cancel();
  expect(video.paused).toBe(!paused);

  hold.press();
  wait();
  expect(video).toMatchObject({ paused: false, playbackRate: 4, volume: 0.1 });
  hold.release();
  expect(video).toMatchObject({ paused: !paused, playbackRate: 1.5, volume: 0.7 });
});

test('the play clock tells every frame, and now and then for what is drawn anew', () => {
  let nowMs = 0;
  let frame: (() => void) | undefined;
  const visual: number[] = [];
  const state: number[] = [];
  const clock = playClock({
    readTime: () => nowMs / 1000,
    isPlaying: () => true,
    onVisualTime: (seconds) => visual.push(seconds),
    onStateTime: (seconds) => state.push(seconds),
    stateIntervalMs: 100,
    scheduler: { request: (run) => ((frame = run), 1), cancel: () => (frame = undefined), nowMs: () => nowMs },
  });
  const pass = (ms: number) => {
    nowMs += ms;
    frame?.();
  };
  clock.start();
  for (let i = 0; i < 4; i++) pass(40);
  expect([visual, state]).toEqual([
    [0, 0.04, 0.08, 0.12, 0.16],
    [0, 0.12],
  ]);
  clock.stop();
  expect(state).toEqual([0, 0.12, 0.16]);
  clock.dispose();
  clock.start();
  pass(500);
  expect(visual).toHaveLength(6);
});

const sync = { syncVersion: 3, tickrate: 10, anchors: [{ round: 1, tick: 0, wallMs: 0 }] } as unknown as DemoSync;
const clock = { sync, videoStartTime: 0, nudgeMs: 0 };
const round = (number: number, startTick: number, endTick: number) => ({
  round: number,
  startTick,
  freezeEndTick: startTick + 150,
  endTick,
});

test('dead time runs from a decided round to the next live one', () => {
  const rounds = [round(2, 1000, 1999), round(1, 0, 999), round(3, 2000, 2999)];
  // The second tick of round 1 changes nothing; round 2 is decided too late for a pause; nothing follows round 3.
  expect(deadTimeSpans(rounds, [900, 950, 1979, 2500, 100], clock)).toEqual([
    { round: 1, start: 92, end: 100, jumpTo: 115 },
  ]);
  expect(deadTimeSpans(rounds, [900], { ...clock, sync: null })).toEqual([]);
});

test('playing into dead time skips it, going there on purpose does not', () => {
  const skipper = new DeadTimeSkipper([{ round: 1, start: 92, end: 100, jumpTo: 115 }]);
  expect([skipper.jumpTarget(91), skipper.jumpTarget(92)]).toEqual([undefined, 115]);
  skipper.place(105);
  expect([skipper.jumpTarget(105), skipper.jumpTarget(114.9)]).toEqual([undefined, undefined]);
  skipper.place(80);
  expect(skipper.jumpTarget(92)).toBe(115);
});

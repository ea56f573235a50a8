/*
 * Checks the clock label under the video against the board's own clock, and the two cases with
 * rules of their own: a planted bomb and a match without demo rounds. One made-up round runs
 * through `roundSpans` and then `clockLabelAt`, on a sync that puts tick 0 at video second 0.
 */
import { expect, test } from 'vitest';
import type { ArtifactRound } from '../../../shared/records/artifact.ts';
import type { DemoSync } from '../../../shared/records/demo-snapshot.ts';
import type { LibraryVideo } from '../../../shared/records/library.ts';
import { clockDisplayAt } from '../../../shared/replay/round-clock.ts';
import type { BombMarker } from './markers.ts';
import { clockLabelAt, roundSpans } from './video-round-clock.ts';
import { roundEntries } from './round-entries.ts';

const tickrate = 10;
const sync = { syncVersion: 3, roundOffset: 0, tickrate, anchors: [{ round: 1, tick: 0, wallMs: 0 }] };
const clock = { sync: sync as unknown as DemoSync, videoStartTime: 0, nudgeMs: 0 };
/**
 * At 10 ticks a second the freeze ends at 15 s, the round is decided at 60 s and ends at 67 s.
 */
const round = { round: 1, startTick: 0, freezeEndTick: 150, endEventTick: 600, endTick: 670 } as ArtifactRound;

const start = { type: 'roundStart', round: 1, timestamp: 0, playerTeam: 'CT', ctScore: 0, tScore: 0 } as const;
const bar = { videoStartTime: 0, durationSeconds: 100 };
const entries = roundEntries([start], bar, { matchStart: 0, knifeStart: null, contentStart: 0 });
const match = { equipmentMarkers: [] } as unknown as LibraryVideo;
const spansWith = (bomb: BombMarker[], rounds?: ArtifactRound[]) =>
  roundSpans({ match, timeline: { ...bar, entries, bomb }, clock, rounds });

// The moments lie just after the freeze, in mid-round, between decision and end, and past the end,
// where the clock stands still.
test.each([16, 40, 62, 90])('the clock under the picture is that of the board, %s s into the video', (seconds) => {
  const board = clockDisplayAt(seconds * tickrate, round, tickrate, []);
  expect(clockLabelAt(spansWith([], [round]), seconds)).toEqual({ round: 1, label: board?.mainText, bomb: false });
});

test('a planted bomb has its own time, and without a demo the round counts up', () => {
  const plant = { type: 'bombPlant', round: 1, timestamp: 30_000, videoTime: 30, positionPercentage: 30 } as const;
  // 15 s after the plant, 0:25 is left.
  expect(clockLabelAt(spansWith([plant], [round]), 45)).toEqual({ round: 1, label: '0:25', bomb: true });
  expect(clockLabelAt(spansWith([]), 65)).toEqual({ round: 1, label: '+1:05', bomb: false });
});

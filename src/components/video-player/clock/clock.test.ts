/*
 * Checks two things about lining a replay up with its video: which words the chip shows for each
 * state of the matching, and that a stored nudge is found again only under the same video path and
 * the same sync. The word cases are a table in which each row names just what differs from a plain
 * demo with a picture and no matching under way.
 */
import { expect, test } from 'vitest';
import type { DemoSync, SyncCalibration } from '../../../shared/records/demo-snapshot.ts';
import { baseSyncStamp } from '../../../shared/replay/demo-stamps.ts';
import { nudgeMsOf, setNudgeMs } from './nudge.ts';
import { type PictureSync, syncWords } from './sync-words.ts';

/**
 * Has no calibration, so on its own it stands for a demo whose frames haven't been matched.
 */
const sync: DemoSync = {
  syncVersion: 3,
  roundOffset: 0,
  gsiLagMs: 0,
  tickrate: 64,
  anchors: [{ round: 1, tick: 0, wallMs: 1000 }],
  quality: { grade: 'good', pairedEvents: 9, medianAbsMs: 0, p95AbsMs: 0 },
};
/**
 * The basis is computed from the same `sync` that the calibration is attached to, so the two
 * belong together.
 */
const calibrated = (calibration: Partial<SyncCalibration>): DemoSync => ({
  ...sync,
  calibration: { version: 2, basis: baseSyncStamp(sync), measuredAt: 1, ...calibration },
});
/**
 * One `pov` entry is enough: the words depend on whether the list is empty, not on its figures.
 */
const matched = calibrated({ pov: [{ tick: 0, ms: 4 }] });
const idle = { state: 'idle' } as const;

type Case = {
  name: string;
  sync?: DemoSync;
  hasPicture?: boolean;
  pictureSync?: PictureSync;
  chip: string;
  detail: RegExp;
};

// The order of the checks matters in several rows: a synthetic sync wins over a running
// measurement, and a running one over an earlier match. A progress of 0.426 is shown as 43%.
test.each<Case>([
  { name: 'sound only', hasPicture: false, chip: 'auto', detail: /synced to this recording automatically/ },
  {
    name: 'made from the demo, whatever runs',
    sync: { ...sync, synthetic: true },
    pictureSync: { state: 'measuring', progress: 0.5 },
    chip: 'auto',
    detail: /automatically/,
  },
  { name: 'matched', sync: matched, chip: 'frame-matched', detail: /a frame at a time/ },
  { name: 'failed', sync: calibrated({ failReason: 'dark' }), chip: 'game events', detail: /couldn't be matched/ },
  { name: 'not tried yet', chip: 'matching', detail: /in the background/ },
  { name: 'measuring', pictureSync: { state: 'measuring', progress: 0.426 }, chip: 'matching 43%', detail: /for now/ },
  { name: 'measured again', sync: matched, pictureSync: { state: 'queued' }, chip: 'matching', detail: /again/ },
])('the chip tells how the replay is lined up: $name', ({ chip, detail, ...input }) => {
  // The row is spread last, so its fields replace these defaults.
  const words = syncWords({ sync, hasPicture: true, pictureSync: idle, ...input });
  expect(words.chip).toBe(chip);
  expect(words.detail).toMatch(detail);
});

test('a nudge belongs to one video and one sync', () => {
  setNudgeMs('/a.mkv', sync, 40);
  // A different round offset is enough to make it another sync with a nudge of its own.
  const other = { ...sync, roundOffset: 1 };
  expect([
    nudgeMsOf('/a.mkv', sync),
    nudgeMsOf('/a.mkv', other),
    nudgeMsOf('/b.mkv', sync),
    nudgeMsOf(undefined, sync),
  ]).toEqual([40, 0, 0, 0]);
  // The second write must keep the first: nudges of one video lie side by side, one for each sync.
  setNudgeMs('/a.mkv', other, -20);
  expect([nudgeMsOf('/a.mkv', sync), nudgeMsOf('/a.mkv', other)]).toEqual([40, -20]);
});

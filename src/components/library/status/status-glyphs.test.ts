/*
 * Pins down which glyph wins when several kinds of work touch one match, and when rows and
 * listeners notice a change. Each case builds its own StatusGlyphs and feeds it through the
 * setters, so nothing carries over. The rows of the table follow the checks in currentGlyph from
 * top to bottom, mostly setting one rank against a lower one.
 */
import { expect, test, vi } from 'vitest';
import type { DemoJobState } from '../../../shared/records/demo-job.ts';
import { demoStateOf } from './demo-state.ts';
import { StatusGlyphs } from './status-glyphs.ts';

const path = '/library/match.mkv';
const endMs = Date.UTC(2026, 0, 5, 20);

/**
 * Without a state the && hands undefined to demoStateOf, which answers with the idle state of a
 * match that has no job.
 */
const demo = (state?: DemoJobState['state'], more: Partial<DemoJobState> = {}) =>
  demoStateOf(state && { videoPath: path, source: 'valve', stage: 'parse', state, ...more });

const shrink = { videoPath: path, phase: 'converting', progress: 0.4, paced: true } as const;
const bake = (state: string, progress = 0) => ({ jobs: [{ videoPath: path, state, progress }] });

test.each([
  { name: 'a failed demo before all else', state: 'failed', shrinks: true, bakes: 'running', kind: 'demo-failed' },
  {
    name: 'what waits on the user before a failed upload',
    state: 'intervention',
    upload: 'failed',
    kind: 'demo-attention',
  },
  { name: 'a failed upload before a shrink', upload: 'failed', shrinks: true, kind: 'upload' },
  { name: 'a shrink before the demo at work', state: 'active', shrinks: true, kind: 'convert' },
  { name: 'the demo at work before a bake', state: 'active', bakes: 'running', kind: 'demo-active' },
  { name: 'a bake at work before an upload', upload: 'uploading', bakes: 'running', kind: 'bake' },
  { name: 'an upload before a demo that waits', state: 'waiting-retry', upload: 'uploading', kind: 'upload' },
  { name: 'a demo that waits before a queued bake', state: 'waiting-retry', bakes: 'queued', kind: 'demo-waiting' },
  { name: 'a queued demo before a queued bake', state: 'queued', bakes: 'queued', kind: 'demo-queued' },
  { name: 'a queued bake before a missing demo', state: 'unavailable', bakes: 'queued', kind: 'bake' },
  { name: 'a missing demo', state: 'unavailable', kind: 'demo-unavailable' },
  { name: 'nothing', kind: 'none' },
] as const)('shows $name', (row) => {
  // The row is spread last, so its values replace these defaults, which stand in for the keys that
  // a row leaves out.
  const { state, upload, shrinks, bakes } = { state: undefined, upload: '', shrinks: false, bakes: '', ...row };
  const glyphs = new StatusGlyphs();
  // One minute after the match's end is within the five minutes allowed, so the upload of 1-a is
  // found for this match.
  glyphs.setFaceitMatches([{ matchId: '1-a', date: endMs + 60_000 }]);
  if (upload) glyphs.setUpload({ matchId: '1-a', status: upload });
  if (bakes) glyphs.setBake(bake(bakes));
  expect(glyphs.glyphFor(path, endMs, demo(state), shrinks ? shrink : undefined).kind).toBe(row.kind);
});

test('a row is drawn again only for the next fiftieth of progress', () => {
  const glyphs = new StatusGlyphs();
  const at = (progress: number) => {
    glyphs.setBake(bake('running', progress));
    return glyphs.glyphFor(path, endMs, demo());
  };
  const half = at(0.5);
  // 0.51 is 25.5 fiftieths and rounds down to 25, the same as 0.5, so the very same object must
  // come back. 0.52 is 26 and makes a new one.
  expect(at(0.51)).toBe(half);
  const next = at(0.52);
  expect(next).not.toBe(half);
  expect(next).toMatchObject({ progress: 0.52 });
  // 0.58 times 50 comes out just below 29 in floating point, and plain rounding down would make it
  // 0.56.
  expect(at(0.58)).toMatchObject({ progress: 0.58 });
});

test('a demo that waits for the game takes no clicks', () => {
  const glyphs = new StatusGlyphs();
  const waits = (waitingForCs2Exit: boolean) =>
    glyphs.glyphFor(path, endMs, demo('waiting-retry', { waitingForCs2Exit }));
  expect([waits(true), waits(false)]).toMatchObject([{ clickable: false }, { clickable: true }]);
});

test('an upload that was cleared, or of another time, is none', () => {
  const glyphs = new StatusGlyphs();
  glyphs.setFaceitMatches([{ matchId: '1-a', date: endMs }]);
  glyphs.setUpload({ matchId: '1-a', status: 'uploading' });
  // An hour is outside the window, so no FACEIT match is found and there is no matchId. Once
  // cleared, the match is still found and only its upload is gone, hence the matchId below.
  expect(glyphs.uploadFor(endMs + 3_600_000)).toEqual({ status: 'none' });
  glyphs.setUpload({ matchId: '1-a', status: 'uploading', cleared: true });
  expect(glyphs.uploadFor(endMs)).toMatchObject({ status: 'none', matchId: '1-a' });
});

test('an ended upload to YouTube that never ran tells nobody', () => {
  const glyphs = new StatusGlyphs();
  const heard = vi.fn();
  glyphs.subscribe(heard);
  glyphs.setYoutubeUpload(path, 'completed');
  // Completed leaves a file that wasn't uploading as it was. Queued and uploading count as the
  // same, so the two calls below are heard once.
  expect(heard).not.toHaveBeenCalled();
  glyphs.setYoutubeUpload(path, 'queued');
  glyphs.setYoutubeUpload(path, 'uploading');
  expect(heard).toHaveBeenCalledOnce();
  expect(glyphs.isYoutubeUploading(path)).toBe(true);
});

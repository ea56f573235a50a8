/*
 * Joins the demo and shrink feeds with one shared StatusGlyphs, so a row follows both feeds and
 * the setters.
 */
import { useSyncExternalStore } from 'react';
import type { LibraryVideo } from '../../../shared/records/library.ts';
import { matchTime } from '../match-facts.ts';
import { useDemoJobs, useShrinkJobs } from './jobs.ts';
import { type StatusGlyph, StatusGlyphs } from './status-glyphs.ts';

/** Whoever follows bakes and uploads passes them on to it. */
export const statusGlyphs = new StatusGlyphs();

export function useStatusGlyph(video: LibraryVideo): StatusGlyph {
  const { path } = video;
  const demo = useDemoJobs.useSelect((status) => statusGlyphs.analysisFor(path, status?.jobs ?? []));
  const shrink = useShrinkJobs.useSelect((status) => status?.jobs.find(({ videoPath }) => videoPath === path));
  // React compares snapshots by identity, and a new object at every call would make it render
  // without end. glyphFor returns the same one while nothing changes.
  return useSyncExternalStore(statusGlyphs.subscribe, () =>
    statusGlyphs.glyphFor(path, matchTime(video), demo, shrink),
  );
}

/*
 * Keeps the store of pending rows in step with the demo jobs, the library list and the settings. A
 * change in one of them, or a newly linked import, runs `update`, which gathers the facts and
 * leaves the decision to `keepPendingRows`.
 */
import { createStore } from 'zustand/vanilla';
import type { DemoJobState } from '../../../shared/records/demo-job.ts';
import { useLibraryVideos } from '../../app/library-lists.ts';
import { settingsModel } from '../../settings/settings.ts';
import { useDemoJobs } from '../status/jobs.ts';
import { keepPendingRows, noPendingRows } from './pending-rows.ts';

/** Demos that are becoming matches. */
export const pendingImports = createStore(() => noPendingRows);

/** Imports whose recording was in the library all along: no match of their own will come. */
const linked = new Set<string>();

export function forgetLinkedImport(importPath: string) {
  linked.add(importPath);
  update();
}

const isImport = ({ standalone, state }: DemoJobState) => standalone === true && state !== 'unavailable';

function update() {
  const status = useDemoJobs.getLatest();
  const videos = useLibraryVideos.getLatest();
  // Until both are loaded, a missing list could be mistaken for an empty one.
  if (!status || !videos) return;
  const listed = new Set(videos.map(({ path }) => path));
  pendingImports.setState((before) =>
    keepPendingRows(before, {
      pending: status.jobs.filter(isImport).map(({ videoPath }) => videoPath),
      hasLanded: (path) => listed.has(path),
      // Asked about paths that are no longer pending: one that isn't among the settled is dropped
      // too.
      isDropped: (path) => linked.has(path) || !status.settledStandalone?.includes(path),
      library: settingsModel.settings().outputPath ?? '',
    }),
  );
}

/** Answers how to stop. */
export function followPendingImports() {
  // Settings count because a waiting row belongs to one library folder.
  const stops = [useDemoJobs.subscribe(update), useLibraryVideos.subscribe(update), settingsModel.subscribe(update)];
  update();
  return () => {
    for (const stop of stops) stop();
  };
}

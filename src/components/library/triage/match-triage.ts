/*
 * Connects the triage and removal of matches to the app: the settings, the calls to the main
 * process, the notices, the usage events and the page address. Both objects share one
 * TriageStatus, so a match that either of them marks as settling drops out of newMatches at once.
 * Other modules use these instances instead of making their own, which would not share that state.
 */
import type { LibraryVideo } from '../../../shared/records/library.ts';
import { idInAddress, reviewAddress } from '../../app/addresses.ts';
import { useLibraryVideos } from '../../app/library-lists.ts';
import { client } from '../../app/rpc/procedures.ts';
import { notices } from '../../notices/notices.ts';
import { settingsModel } from '../../settings/settings.ts';
import { usage } from '../../usage/usage.ts';
import { isNewMatch, matchId, matchTime, shownName } from '../match-facts.ts';
import { listView } from '../list/list-view.ts';
import { useShrinkJobs } from '../status/jobs.ts';
import { Removal } from './removal.ts';
import { Triage } from './triage.ts';
import { TriageStatus } from './triage-status.ts';

export const triageStatus = new TriageStatus();

/** What the user calls a match. */
export function matchNameOf(video: LibraryVideo) {
  // A match that isn't filed has no node, and shownName then gets no stored text.
  const stored = settingsModel.settings().videoTree?.find((node) => !node.droppable && node.data.path === video.path);
  return shownName(video, stored?.text);
}

/** New matches as the pile orders them, without those that are on their way out. */
export const newMatches = (
  videos: readonly LibraryVideo[],
  settling: ReadonlyMap<string, unknown> = triageStatus.store.getState().settling,
) =>
  videos
    .filter((video) => isNewMatch(video) && !settling.has(video.path))
    .toSorted((a, b) => matchTime(b) - matchTime(a));

/**
 * Bound because Removal takes capture out of its needs and calls it without the object.
 */
const common = {
  status: triageStatus,
  nameOf: matchNameOf,
  capture: usage.capture.bind(usage),
};

export const triage = new Triage({
  ...common,
  settings: settingsModel.settings,
  setLifecycle: (change) => client.video.setLifecycle.mutate(change),
  async ensureFolderPath(path) {
    const answer = await client.library.ensureFolderPath.mutate({ path, atEnd: true });
    // Shows the folder in the list, with the folders that have to be open for it.
    if (answer.found) listView.openInSearch([...answer.found.openIds, answer.found.folderId]);
    return answer;
  },
  setFilingRule: (source, folderId) => client.library.setFilingRule.mutate({ source, folderId }),
});

export const removal = new Removal({
  ...common,
  notices,
  deleteMatch: (videoPath) => client.video.delete.mutate({ videoPath }),
  deleteMatches: (videoPaths) => client.video.deleteMany.mutate({ videoPaths }),
  convertTo2D: (videoPath) => client.video.convertTo2D.mutate({ videoPath }),
  // Before any jobs have been loaded the answer is no.
  isShrinking: (path) => useShrinkJobs.getLatest()?.jobs.some(({ videoPath }) => videoPath === path) ?? false,
  isOpen({ id, path }) {
    // Cuts the # and any query off, then compares with both id and path, as the address may hold
    // either.
    const open = idInAddress(location.hash.slice(1).split('?')[0] ?? '');
    return open !== undefined && (open === id || open === path);
  },
  openNextNew(after) {
    const others = newMatches(useLibraryVideos.getLatest() ?? []).filter(({ path }) => path !== after.path);
    // The list runs from new to old. With others from days 9, 8 and 3, a match of day 8 is
    // followed by the other one of day 8, and one of day 2 by that of day 9.
    const next = others.find((video) => matchTime(video) <= matchTime(after)) ?? others[0];
    if (next) location.hash = reviewAddress(matchId(next));
  },
});

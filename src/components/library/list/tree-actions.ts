/*
 * Sends the user's changes of the library tree to the server: moving, renaming, creating,
 * deleting, protecting and filing rules. They go through change, which turns a failure into an
 * error notice and hands back the outcome only on success, so callers just test for undefined. The
 * changed tree isn't written here; only creating a folder also adjusts the list's view.
 */
import type { DemoSource } from '../../../shared/records/demo-snapshot.ts';
import type { LibraryVideo } from '../../../shared/records/library.ts';
import type { Placement } from '../../../shared/library/tree-edits.ts';
import { client } from '../../app/rpc/procedures.ts';
import { usage } from '../../usage/usage.ts';
import { matchName } from '../match-facts.ts';
import { triageStatus } from '../triage/match-triage.ts';
import { changeList } from './list-state.ts';
import { listView } from './list-view.ts';
import { rowSession } from './row-session.ts';

/** A change of the tree that the user sees for themselves: only a failure is told. */
async function change<Outcome extends { success: boolean }>(call: Promise<Outcome>, failure: string) {
  // A rejected call becomes undefined, so it meets the same test as an answer with success false
  // and the user is told once for either.
  const outcome = await call.catch((error: unknown) => {
    console.error(failure, error);
    return undefined;
  });
  if (!outcome?.success) triageStatus.notify({ tone: 'error', text: failure });
  return outcome?.success ? outcome : undefined;
}

/**
 * The two lists are copied into fresh arrays for the call.
 */
export const placeRows = (placement: Placement) =>
  change(
    client.library.moveNodes.mutate({ ...placement, moved: [...placement.moved], order: [...placement.order] }),
    "Couldn't move that. Try again.",
  );

export const renameFolder = (folderId: string, text: string) =>
  change(client.library.renameFolder.mutate({ folderId, text }), "Couldn't rename that folder. Try again.");

/**
 * Sends the match's usual name along as the fallback text.
 */
export const renameMatch = (video: LibraryVideo, customName: string) =>
  change(
    client.video.setLifecycle.mutate({ videoPath: video.path, customName, fallbackText: matchName(video) }),
    "Couldn't rename that match. Try again.",
  );

/** In a folder, or at the top with an empty id. Its name is ready to be typed over. */
export async function createFolderIn(parent: string) {
  const made = await change(
    client.library.createFolder.mutate({ parent, text: 'New folder' }),
    "Couldn't make a folder. Try again.",
  );
  // The failure has been told by now, and without an id there is no row to show or name.
  if (!made) return;
  const { folderId } = made;
  // Neither findings nor unfiled matches have folders without a match.
  listView.endSearch();
  // The search and the filter have to go before the cursor is set, or the new, empty folder would
  // have no row to type in.
  changeList({ filter: 'all' });
  usage.capture('FOLDER_CREATED', { via: 'match-list', count: 1 });
  // Read after endSearch, so that the view it leaves behind is built on. An earlier copy would
  // bring the old one back.
  const view = listView.get();
  // Opens the parent so that the new row can be seen; at the top there is nothing to open.
  listView.set({ ...view, cursor: folderId, open: parent ? new Set([...view.open, parent]) : view.open });
  // Setting renaming turns the new row's name into a field.
  rowSession.setState({ renaming: folderId, created: folderId });
}

/** What lies in it moves up. */
export async function deleteFolder(folderId: string, name: string) {
  const done = await change(
    client.library.deleteFolder.mutate({ folderId }),
    "Couldn't delete that folder. Try again.",
  );
  // Told even on success, unlike the other changes here.
  if (done) triageStatus.notify({ tone: 'done', text: `Deleted the folder ${name}` });
}

export const setProtected = (what: { videoPaths?: string[]; folderIds?: string[] }, on: boolean) =>
  change(client.library.setProtected.mutate({ ...what, on }), "Couldn't change the protection. Try again.");

/**
 * A null folder takes the place of an id when the source's check is cleared.
 */
export const setFilingRule = (source: DemoSource, folderId: string | null) =>
  change(client.library.setFilingRule.mutate({ source, folderId }), "Couldn't change that rule. Try again.");

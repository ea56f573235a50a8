/*
 * Turns the `archive` bucket into an ordinary folder, in a run that can be repeated until it has
 * finished. It collects the marked matches, files them all in one tree change, rewrites each
 * sidecar to `keep`, and sets the settings flag last. An early return leaves that flag unset, so
 * the next call starts over.
 */
import { basename } from 'node:path';
import { addFolderPath } from '../../../../shared/library/tree-edits.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import type { AppLog } from '../../logging/app-log.ts';
import type { SettingsStore } from '../../settings/settings-store.ts';
import { isFolder } from '../../storage/files/is-there.ts';
import { updateJsonLocked } from '../../storage/files/update-json.ts';
import type { LibraryTree } from '../library-tree.ts';
import { sidecarsInFolder } from '../sidecar/sidecars-in-folder.ts';
import { type FiledMatch, fileMatch } from './file-match.ts';
import { treeTitle } from './tree-title.ts';

type Needs = { library: string; tree: LibraryTree; settings: SettingsStore; log: AppLog };

const folderName = 'Archive';

/** Older versions had an archive beside the New pile: what lies in it moves into a folder. Once for each install. */
export async function migrateArchive({ library, tree, settings, log }: Needs) {
  if (settings.getSettings().archiveBucketMigrated) return;
  // A library folder that is not there now must not count as migrated.
  if (!(await isFolder(library))) return;
  const archived: (FiledMatch & { sidecarPath: string })[] = [];
  const onUnreadable = (path: string, error: unknown) =>
    log.warn(`Archive migration: skipped unreadable sidecar ${basename(path)}:`, error);
  for await (const { sidecar, sidecarPath, videoPath } of sidecarsInFolder(library, {
    holding: '"archive"',
    onUnreadable,
  })) {
    // Whatever `holding` lets through, the bucket field itself decides.
    if (sidecar.reviewProgress?.bucket !== 'archive') continue;
    const fallbackText = treeTitle(sidecar, basename(sidecarPath));
    archived.push({ sidecarPath, path: videoPath, nodeId: sidecar.metadata?.id || videoPath, fallbackText });
  }

  if (archived.length > 0) {
    // Filed first: a migration that is cut off finds the rest still marked.
    const { success } = await tree.change((lists) => {
      // `found` carries the id of the folder at the top, and `made` the lists that contain it.
      // Each match is then filed into the result of the one before.
      const { lists: made, found } = addFolderPath(lists, { parent: '', path: folderName, atEnd: true });
      return archived.reduce((filed, match) => fileMatch(filed, { ...match, parent: found?.folderId }), made);
    });
    // The sidecars keep their mark here, so a later run finds the same matches.
    if (!success) return;
    for (const { sidecarPath } of archived) {
      // Works on the current content and replaces the bucket alone, keeping the watched times.
      await updateJsonLocked<Sidecar>(sidecarPath, (current) =>
        current?.reviewProgress ? { ...current, reviewProgress: { ...current.reviewProgress, bucket: 'keep' } } : null,
      );
    }
    log.info(`Archive migration: moved ${archived.length} match(es) into the "${folderName}" folder`);
  }
  // Also reached when nothing was archived, which spares later starts the scan.
  await settings.setSettings({ archiveBucketMigrated: true });
}

/*
 * Brings the app's data to the folder that belongs to the current library and stores that place in
 * the settings. The stored path decides the way: a former data directory elsewhere is renamed or
 * merged into the new one, while without a stored path the data is fetched from the profile
 * folder. Both ways point the queued jobs at their moved demos through followDemos. Only then may
 * the sweep run, since it deletes demos that no job claims.
 */
import { mkdir, readdir, rename, rm, rmdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { DemoJob } from '../../../shared/records/demo-job.ts';
import type { AppLog } from '../logging/app-log.ts';
import type { SettingsStore } from '../settings/settings-store.ts';
import { isThere } from './files/is-there.ts';
import { makeFolder } from './files/make-folder.ts';
import { moveItem } from './files/move-item.ts';
import { bytesPerGB, sizeOf, sizeText } from './files/size-of.ts';
import { isSamePath, isWithinFolder } from './files/compare-paths.ts';
import { libraryPaths } from './folders.ts';
import { listKeptDemos } from './limit/kept-demos.ts';

type Needs = {
  paths: { profile: string };
  settings: SettingsStore;
  log: AppLog;
};

/** Not worth carrying to another drive. Kept demos are: their sources let them expire. */
const downloadable = ['maps3d', 'hlae'];

/** Brings the app's own data to where the library is now. */
export async function reconcileDataDirectory(needs: Needs) {
  const { settings, log } = needs;
  const { dataDirectory: former } = settings.getSettings();
  const { dataDirectory } = libraryPaths(settings.getSettings());
  // Edited settings may name any folder, the library itself or the user's documents: those are not ours to move.
  const isOurs = former !== undefined && isSamePath(basename(former), basename(dataDirectory));
  const isElsewhere = isOurs && !isSamePath(former, dataDirectory);
  try {
    // Where the former folder can't be found, nothing moves and the new one is merely made.
    if (isElsewhere && (await isThere(former))) await followLibrary(former, dataDirectory, needs);
    await mkdir(dataDirectory, { recursive: true });
  } catch (error) {
    log.error(`Data directory: cannot create ${dataDirectory}:`, error);
    // Leaving before the setting is stored keeps the former path in it, so the next call tries
    // again.
    return;
  }
  // Once a path has been stored below, later calls skip this.
  if (former === undefined) await takeOverAppFolder(dataDirectory, needs);
  // Compared as text, unlike above: another spelling of the same folder is stored too, though
  // nothing moves for it.
  if (former !== dataDirectory) await settings.setSettings({ dataDirectory });
  await sweepDemos(join(dataDirectory, 'demos'), needs);
}

async function followLibrary(former: string, dataDirectory: string, { settings, log }: Needs) {
  const library = join(dataDirectory, '..');
  // A rename needs the parent to exist. The library may be a drive's root, which makeFolder
  // accepts where a plain mkdir could fail.
  await makeFolder(library);
  // Only an empty one makes way.
  await rmdir(dataDirectory).catch(() => {});
  // A rename fails between drives, for example. That is no error here: the entries are then moved
  // one by one, as they are when the new directory already holds something.
  const isRenamed =
    !(await isThere(dataDirectory)) &&
    (await rename(former, dataDirectory).then(
      () => true,
      () => false,
    ));
  if (isRenamed) log.info(`Data directory: followed the library to ${dataDirectory}`);
  else {
    let discarded = 0;
    let isWhole = true;
    // Counted before the loop empties the folder.
    const keptDemos = (await readdir(join(former, 'kept-demos')).catch(() => [])).length;
    for (const name of await readdir(former)) {
      const path = join(former, name);
      if (downloadable.includes(name)) {
        discarded += await sizeOf(path);
        // What can't be deleted is no reason to stop; it merely keeps the former folder from being
        // removed below.
        await rm(path, { recursive: true, force: true }).catch(() => {});
      } else if ((await moveItem(path, join(dataDirectory, name), log)) === 'failed') isWhole = false;
    }
    const what = `copied its history, moved ${keptDemos} kept demo(s), and discarded ${sizeText(discarded)} of re-downloadable data there`;
    log.info(`Data directory: ${former} could not be renamed to ${dataDirectory}; ${what}`);
    // rmdir takes only an empty folder, so anything that stayed behind, such as a demo the new
    // library already had, is kept.
    if (isWhole) await rmdir(former).catch(() => {});
    else log.warn(`Data directory: left ${former} in place, it holds history that did not copy`);
  }
  // Swaps the front of the path: with former /old/D and the new /new/D, /old/D/demos/a.dem becomes
  // /new/D/demos/a.dem. The cut is by length, so job paths must begin with former as it is
  // spelled, apart from case.
  await followDemos(settings, (path) =>
    isWithinFolder(path, former) ? dataDirectory + path.slice(former.length) : path,
  );
}

/** Jobs go on with their demos where those are now. */
async function followDemos(settings: SettingsStore, newPathOf: (path: string) => string) {
  const { demoJobs = [] } = settings.getSettings();
  let moved = 0;
  const followed = demoJobs.map((job): DemoJob => {
    const demoFilePath = job.demoFilePath && newPathOf(job.demoFilePath);
    // Also true for a job without a demo path. Returning the same object leaves it out of the
    // count.
    if (demoFilePath === job.demoFilePath) return job;
    moved++;
    return { ...job, demoFilePath };
  });
  if (moved > 0) await settings.setSettings({ demoJobs: followed });
  return moved;
}

/** Old versions kept all this in the application's folder. */
async function takeOverAppFolder(dataDirectory: string, { paths, settings, log }: Needs) {
  const { profile } = paths;
  for (const name of ['pros', 'pros-catalog.json']) {
    const outcome = await moveItem(join(profile, name), join(dataDirectory, name), log);
    if (name === 'pros' && (outcome === 'moved' || outcome === 'copied')) {
      log.info(`Data directory: moved downloaded pro matches into ${dataDirectory}`);
    }
  }
  const staging = join(profile, 'demos');
  const { demoJobs = [] } = settings.getSettings();
  // Old path to new path, only for demos that arrived. A job whose demo failed to move keeps its
  // old path.
  const places = new Map<string, string>();
  for (const { demoFilePath } of demoJobs) {
    if (!demoFilePath || !isWithinFolder(demoFilePath, staging)) continue;
    // Subfolders are dropped: demos/x/a.dem in the profile becomes demos/a.dem.
    const place = join(dataDirectory, 'demos', basename(demoFilePath));
    const outcome = await moveItem(demoFilePath, place, log);
    if (outcome === 'moved' || outcome === 'copied') places.set(demoFilePath, place);
  }
  const carried = await followDemos(settings, (path) => places.get(path) ?? path);
  if (carried > 0) log.info(`Data directory: carried across ${carried} demo(s) still queued for import`);
  // demoJobs was read before the paths changed, so it still tells how many jobs had demos in the
  // staging folder. With two such jobs and one carried, 1 is not 2, and the folder stays because a
  // job still needs it.
  const isStaleOnly =
    carried === demoJobs.filter(({ demoFilePath = '' }) => isWithinFolder(demoFilePath, staging)).length;
  // Measured before the delete, for the log line after it.
  const stale = await sizeOf(staging);
  if (!isStaleOnly || !(await isThere(staging))) return;
  await rm(staging, { recursive: true, force: true }).catch(() => {});
  if (stale > 0) log.info(`Data directory: cleared ${sizeText(stale)} of stale demo staging from AppData`);
}

/** Downloads of jobs that are over. */
async function sweepDemos(folder: string, { settings, log }: Needs) {
  const { demoJobs = [], keepRawDemos } = settings.getSettings();
  // Whoever has ever had demos kept may have some here.
  if (keepRawDemos !== undefined) return;
  let swept = 0;
  for (const { path, sizeGB } of await listKeptDemos([folder], demoJobs)) {
    // With force, a file that is already gone counts as deleted. One that can't be deleted is
    // passed over and left out of the sum.
    const isGone = await rm(path, { force: true }).then(
      () => true,
      () => false,
    );
    if (isGone) swept += sizeGB * bytesPerGB;
  }
  if (swept > 0) log.info(`Data directory: swept ${sizeText(swept)} of orphaned demo staging`);
}

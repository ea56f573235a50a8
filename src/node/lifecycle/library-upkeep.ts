/*
 * Keeps the match library in order while the app is open and tells the user about its matches. The
 * announcer and the replay handler reach the window through one small object that they share.
 * Beside them, a watched library folder sets off rounds of care, which run just in an instance
 * with background work. The function that comes back ends the listening and belongs into the stops
 * of a quit.
 */
import { sidecarPathOf } from '../../shared/media-paths.ts';
import type { Sidecar } from '../../shared/records/sidecar.ts';
import type { InstanceConfig } from '../instance.ts';
import type { Services } from '../services.ts';
import { migrateArchive } from '../services/library/filing/migrate-archive.ts';
import { removeLeftFiles } from '../services/library/left-files.ts';
import { repairEvents } from '../services/library/sidecar/repair-events.ts';
import { MatchAnnouncer } from '../services/notifications/matches/match-announcer.ts';
import { takeMatchPicture } from '../services/notifications/matches/match-picture.ts';
import type { MatchTarget } from '../services/notifications/matches/match-summary.ts';
import { tellReplayReady } from '../services/notifications/matches/tell-replay-ready.ts';
import { reconcileDataDirectory } from '../services/storage/data-directory.ts';
import { readJson } from '../services/storage/files/update-json.ts';
import { libraryPaths } from '../services/storage/folders.ts';
import { LibraryFolder } from '../services/storage/library-folder.ts';
import { tellWhenBlocked } from '../services/storage/limit/tell-when-blocked.ts';
import type { MainWindow } from '../window/main-window.ts';

type Needs = Services & { window: MainWindow; instance: InstanceConfig };

/** What the app does for the library by itself, from the opening of the window on. Answers the end of it. */
export function startLibraryUpkeep({ window, instance, ...services }: Needs): () => void {
  const { library, settings, paths, shell, log } = services;
  const now = () => shell.now();
  // Goes through the object at each call, so that it can be handed on by itself without losing
  // `this`.
  const capture: typeof services.analytics.capture = (...event) => services.analytics.capture(...event);

  const shown = {
    isInFront: () => window.activity.focused && window.activity.visible,
    openMatch: ({ videoId, time }: MatchTarget, recap: boolean) => window.openMatch(videoId, time, recap),
    show: () => window.show(),
  };
  const announcer = new MatchAnnouncer({
    ...services,
    saveCount: () => services.matchSaving.saver.inFlight.count(),
    readMatch,
    // Refreshes the list before counting, so the number doesn't lag behind the disk. Without a
    // list it is 0.
    async matchCount() {
      await library.lists.matches.refresh();
      return library.lists.matches.list?.length ?? 0;
    },
    takePicture: (...moment) => takeMatchPicture({ ...services, folder: paths.pictures, now }, ...moment),
    window: shown,
    mayOpen: !instance.hidden,
    now,
  });
  announcer.start();
  const stopTelling = tellWhenBlocked({ ...services, capture, openWindow: shown.show });
  const onReplayReady = (videoPath: string) => {
    // Only its demo tells where a match was played.
    library.filing.autoFile(videoPath).catch((error) => log.warn(`Couldn't file ${videoPath} by rule:`, error));
    // Runs beside the filing and doesn't wait for it, so a rule that fails can't hold back the
    // message.
    void tellReplayReady({ ...services, readMatch, window: shown }, videoPath);
  };
  services.appEvents.on('replayReady', onReplayReady);

  const folder = new LibraryFolder({ ...services, issue: services.setupHealth.issueOf('library') });
  const takeCare = async () => {
    // A failure here is logged and the round goes on, as with the archive below.
    await reconcileDataDirectory(services).catch((error) => log.error('Data directory reconcile failed:', error));
    // The window waits for the list; this can wait for the disk.
    await library.lists.matches.refresh();
    // Read anew in each round, so that a library folder changed in the settings is the one cared
    // for.
    const path = libraryPaths(settings.getSettings()).library;
    await migrateArchive({ ...services, tree: library.tree, library: path }).catch((error) =>
      log.warn('Archive migration failed:', error),
    );
    await library.convertQueue.finishCutOff(path);
    // One folder after the other: deletions may have been cut off in the library as well as among
    // the held matches.
    for (const matches of [path, paths.heldMatches]) await library.deletion.finishCutOff(matches);
    await removeLeftFiles(path);
  };
  folder.onAvailable(() => services.matchSaving.heldMatches.run());
  if (instance.runsBackgroundWork) {
    folder.onAvailable(takeCare);
    library.disk.start();
  }
  services.setupHealth.start();
  // A folder that is available once the start is through gets a round of care from here, but not
  // in an instance without background work.
  void folder.start().then(() => (folder.isAvailable && instance.runsBackgroundWork ? takeCare() : undefined));
  return () => {
    announcer.stop();
    stopTelling();
    services.appEvents.off('replayReady', onReplayReady);
    services.setupHealth.stop();
    folder.stop();
  };
}

/**
 * Gives the sidecar beside a video with its events repaired. The repair goes into a copy and isn't
 * written back here; a null from reading is passed on.
 */
async function readMatch(videoPath: string): Promise<Sidecar | null> {
  const sidecar = await readJson<Sidecar>(sidecarPathOf(videoPath));
  return sidecar && { ...sidecar, events: [...repairEvents(sidecar).events] };
}

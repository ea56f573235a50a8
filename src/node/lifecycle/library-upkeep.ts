import { sidecarPathOf } from '../../shared/media-paths.ts';
import type { Sidecar } from '../../shared/records/sidecar.ts';
import type { InstanceConfig } from '../instance.ts';
import type { Services } from '../services.ts';
import { migrateArchive } from '../services/library/filing/migrate-archive.ts';
import { repairEvents } from '../services/library/sidecar/repair-events.ts';
import { MatchAnnouncer } from '../services/notifications/matches/match-announcer.ts';
import { takeMatchPicture } from '../services/notifications/matches/match-picture.ts';
import { readJson } from '../services/storage/files/update-json.ts';
import { libraryPaths } from '../services/storage/folders.ts';
import { tellWhenBlocked } from '../services/storage/limit/tell-when-blocked.ts';
import type { MainWindow } from '../window/main-window.ts';

type Needs = Services & { window: MainWindow; instance: InstanceConfig };

/** What the app does for the library by itself, from the opening of the window on. Answers the end of it. */
export function startLibraryUpkeep({ window, instance, ...services }: Needs): () => void {
  const { library, settings, paths, shell, log } = services;
  const now = () => shell.now();
  const capture: typeof services.analytics.capture = (...event) => services.analytics.capture(...event);

  const announcer = new MatchAnnouncer({
    ...services,
    saveCount: () => services.matchSaving.saver.inFlight.count(),
    async readMatch(videoPath) {
      const sidecar = await readJson<Sidecar>(sidecarPathOf(videoPath));
      return sidecar && { ...sidecar, events: [...repairEvents(sidecar).events] };
    },
    async matchCount() {
      await library.lists.matches.refresh();
      return library.lists.matches.list?.length ?? 0;
    },
    takePicture: (...moment) => takeMatchPicture({ ...services, folder: paths.pictures, now }, ...moment),
    window: {
      isInFront: () => window.activity.focused && window.activity.visible,
      openMatch: ({ videoId, time }, recap) => window.openMatch(videoId, time, recap),
    },
    mayOpen: !instance.hidden,
    now,
  });
  announcer.start();
  const stopTelling = tellWhenBlocked({ ...services, capture, openWindow: () => window.show() });

  if (instance.runsBackgroundWork) {
    const folder = libraryPaths(settings.getSettings()).library;
    migrateArchive({ ...services, tree: library.tree, library: folder }).catch((error) =>
      log.warn('Archive migration failed:', error),
    );
    library.disk.start();
  }
  return () => {
    announcer.stop();
    stopTelling();
  };
}

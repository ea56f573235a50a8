import { homedir } from 'node:os';
import { join } from 'node:path';
import type { Settings } from '../../../shared/records/settings.ts';

/** What belongs to this user on this PC. */
export const profilePaths = (profile: string) => ({
  profile,
  settingsFile: join(profile, 'settings.json'),
  secretsFile: join(profile, 'secrets.json'),
  /** What screens remember: places, sizes, switches. */
  windowMemoryFile: join(profile, 'window-memory.json'),
  credentialsFile: join(profile, 'install.json'),
  logs: join(profile, 'logs'),
  /** Saves that the last exit cut off. */
  pendingSaves: join(profile, 'pending-saves'),
  /** Matches that wait for the library's drive. */
  heldMatches: join(profile, 'held-matches'),
  povRenders: join(profile, 'pov-renders'),
  /** Of notifications. */
  pictures: join(profile, 'pictures'),
  /** The running match, as far as it is known. */
  capture: join(profile, 'capture'),
  /** Read from the videos; may be deleted at any time. */
  frameTimes: join(profile, 'frame-times'),
  /** What the list told of each match, likewise. */
  matchCache: join(profile, 'matches.cache'),
  /** Sidecars without notes, likewise. */
  emptyNotes: join(profile, 'empty-notes.json'),
  /** Copied over and over for matches without a recording. */
  silentTemplate: join(profile, 'silence.mkv'),
  /** Searched before the maps that ship with the app. */
  maps: join(profile, 'maps'),
});

/** What travels with the matches when the library moves. */
export function libraryPaths({ outputPath }: Settings) {
  const library = outputPath || join(homedir(), 'Videos', 'Tolvanex');
  const dataDirectory = join(library, 'Tolvanex Data');
  return {
    library,
    clips: join(library, 'Clips'),
    dataDirectory,
    artifacts: join(dataDirectory, 'artifacts'),
    demos: join(dataDirectory, 'demos'),
    keptDemos: join(dataDirectory, 'kept-demos'),
    pros: join(dataDirectory, 'pros'),
    maps3d: join(dataDirectory, 'maps3d'),
    measures: join(dataDirectory, 'measures'),
    hlae: join(dataDirectory, 'hlae'),
    /** Times without anything to recover. */
    skippedWindows: join(dataDirectory, 'skipped-windows.json'),
  };
}

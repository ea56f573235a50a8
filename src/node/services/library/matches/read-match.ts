import { readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { keepVideo, type KeptVideo, keptVideo, type VideoParts } from '../../../../shared/library/kept-video.ts';
import { sidecarPathOf } from '../../../../shared/media-paths.ts';
import type { AppLog } from '../../logging/app-log.ts';
import { retryWhileBusy } from '../../storage/files/busy-file.ts';
import { isMissingError } from '../../storage/files/is-there.ts';
import type { Built } from '../lists/watched-list.ts';
import { EventDataLoader } from '../sidecar/event-data-loader.ts';
import { libraryVideoOf } from './library-video.ts';

export type MatchFile = { key: string; size: number; created: number; youtubeVideoId?: string };

/** `before` is what the list knew of the match until now. */
export async function readMatch(
  file: MatchFile,
  before: KeptVideo | undefined,
  eventData: EventDataLoader,
  log: AppLog,
): Promise<Built<KeptVideo>> {
  const sidecarPath = sidecarPathOf(file.key);
  try {
    const text = await retryWhileBusy(() => readFile(sidecarPath, 'utf8'));
    const built = describeMatch(file, sidecarPath, text, eventData);
    return built.entry ? built : { entry: damagedMatch(file, before), cacheable: true };
  } catch (error) {
    if (isMissingError(error)) return { entry: null, cacheable: false };
    log.error(`Error loading event data from ${sidecarPath}:`, error);
    return { entry: damagedMatch(file, before), cacheable: false };
  }
}

/** The video is still there to watch, whatever has become of its record. */
function damagedMatch({ key: path, size, created, youtubeVideoId }: MatchFile, before: KeptVideo | undefined) {
  const known = before ?? keepVideo(libraryVideoOf({ path, name: basename(path), size, created }, { events: [] }));
  const { facts, markers } = known.parts;
  const { watchedSeconds = 0, totalSeconds = 0, lastWatchedAt = 0 } = facts.reviewProgress ?? {};
  // Among the new matches it would stay for good: nobody could note down that it was sorted.
  const reviewProgress = { watchedSeconds, totalSeconds, lastWatchedAt, bucket: 'keep' } as const;
  return keptVideo({ facts: { ...facts, size, created, youtubeVideoId, reviewProgress, isDamaged: true }, markers });
}

function describeMatch(
  { key: path, ...file }: MatchFile,
  sidecarPath: string,
  text: string,
  eventData: EventDataLoader,
): Built<KeptVideo> {
  const loaded = eventData.loadEventData(sidecarPath, text);
  if (!loaded) return { entry: null, cacheable: false };
  const entry = keepVideo(libraryVideoOf({ path, name: basename(path), ...file }, loaded.eventData));
  return { entry, cacheable: !loaded.migrated };
}

/** Null for a match that needs more than reading. */
export type ReadAhead = {
  matches: (VideoParts | null)[];
  lines: { level: 'debug' | 'info'; line: string }[];
};

/** For a process of its own, where files can be read without waiting for each other. */
export function readMatchesAhead(files: readonly MatchFile[]): ReadAhead {
  const lines: ReadAhead['lines'] = [];
  const log: AppLog = {
    debug: (line) => void lines.push({ level: 'debug', line }),
    info: (line) => void lines.push({ level: 'info', line }),
    // Whoever reads the match again reports what is wrong with it.
    warn() {},
    error() {},
  };
  const eventData = new EventDataLoader({ log, rewrites: false });
  const matches = files.map((file) => {
    try {
      const sidecarPath = sidecarPathOf(file.key);
      const { entry, cacheable } = describeMatch(file, sidecarPath, readFileSync(sidecarPath, 'utf8'), eventData);
      return entry && cacheable ? entry.parts : null;
    } catch {
      return null;
    }
  });
  return { matches, lines };
}

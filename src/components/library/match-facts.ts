import { mapDisplayName } from '../../shared/maps/map-names.ts';
import type { LibraryVideo } from '../../shared/records/library.ts';
import type { LifecycleBucket } from '../../shared/records/sidecar.ts';

/** A match as addresses and trees know it. */
export const matchId = ({ id, path }: Pick<LibraryVideo, 'id' | 'path'>) => id || path;

/** Its map, or its file where nothing tells the map. */
export const matchName = ({ metadata, name }: Pick<LibraryVideo, 'metadata' | 'name'>) =>
  metadata.mapName ? mapDisplayName(metadata.mapName) : name.replace(/\.(mk[av]|mp4)$/i, '');

/**
 * The user's own name for it, if there is one. A rule or an old version may have filed it under map, score and date,
 * which its row tells anyway.
 */
export function shownName(video: Pick<LibraryVideo, 'metadata' | 'name'>, stored?: string) {
  const { mapName } = video.metadata;
  return stored && !(mapName && stored.startsWith(`${mapName} (`)) ? stored : matchName(video);
}

/** When it ended, wall-clock ms. */
export const matchTime = ({ metadata, created }: Pick<LibraryVideo, 'metadata' | 'created'>) =>
  metadata.timestamp || created;

const bucketOf = ({ reviewProgress }: Pick<LibraryVideo, 'reviewProgress'>): LifecycleBucket =>
  reviewProgress?.bucket === 'keep' ? 'keep' : 'unreviewed';

/** Waits in the New pile until the user has decided about it. */
export const isNewMatch = (video: Pick<LibraryVideo, 'reviewProgress'>) => bucketOf(video) === 'unreviewed';

/** Has a picture to drop, and a replay to watch instead. */
export const canShrink = ({ audioOnly, demoOnly, demo }: Pick<LibraryVideo, 'audioOnly' | 'demoOnly' | 'demo'>) =>
  !audioOnly && !demoOnly && Boolean(demo?.hasSync);

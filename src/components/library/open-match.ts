import { useMemo } from 'react';
import { useStore } from 'zustand';
import type { LibraryVideo } from '../../shared/records/library.ts';
import { useLibraryVideos } from '../app/library-lists.ts';
import { useMatchInAddress } from '../video-player/match-in-address.ts';
import { newMatches, triageStatus } from './triage/match-triage.ts';

/** A match that arrives meanwhile must not take the place of the one that is watched. */
let shownPath: string | undefined;

function firstNew(videos: readonly LibraryVideo[], settling: ReadonlyMap<string, unknown>) {
  const waiting = newMatches(videos, settling);
  const match = waiting.find(({ path }) => path === shownPath) ?? waiting[0];
  shownPath = match?.path;
  return match;
}

/** The match of the address; without one the first that waits in the New pile. */
export function useOpenMatch(): ReturnType<typeof useMatchInAddress> {
  const addressed = useMatchInAddress();
  const videos = useLibraryVideos();
  const settling = useStore(triageStatus.store, (status) => status.settling);
  const first = useMemo(() => (videos ? firstNew(videos, settling) : undefined), [videos, settling]);
  return addressed.id ? addressed : { id: undefined, match: first };
}

import { useMemo } from 'react';
import { useLocation } from 'react-router';
import { useStore } from 'zustand';
import type { LibraryVideo } from '../../shared/records/library.ts';
import { idInAddress } from '../app/addresses.ts';
import { matchWithId, useLibraryVideos } from '../app/library-lists.ts';
import { newMatches, triageStatus } from './triage/match-triage.ts';

/** A match that arrives meanwhile must not take the place of the one that is watched. */
let shownPath: string | undefined;

function firstNew(videos: readonly LibraryVideo[], settling: ReadonlyMap<string, unknown>) {
  const waiting = newMatches(videos, settling);
  const match = waiting.find(({ path }) => path === shownPath) ?? waiting[0];
  shownPath = match?.path;
  return match ?? null;
}

type OpenMatch = {
  /** What the address names. */
  id: string | undefined;
  /** Null when there is none, undefined while that isn't known. */
  match: LibraryVideo | null | undefined;
};

/** The match of the address; without one the first that waits in the New pile. */
export function useOpenMatch(): OpenMatch {
  const id = idInAddress(useLocation().pathname);
  const videos = useLibraryVideos();
  const settling = useStore(triageStatus.store, (status) => status.settling);
  const match = useMemo(() => {
    if (!videos) return undefined;
    return id ? (matchWithId(videos, id) ?? null) : firstNew(videos, settling);
  }, [id, videos, settling]);
  return { id, match };
}

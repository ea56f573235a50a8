import { useMemo } from 'react';
import { useLocation } from 'react-router';
import { useStore } from 'zustand';
import type { LibraryVideo } from '../../shared/records/library.ts';
import { idInAddress } from '../app/addresses.ts';
import { matchWithId, useLibraryVideos } from '../app/library-lists.ts';
import { HomeMatch } from './home-match.ts';
import { newMatches, triageStatus } from './triage/match-triage.ts';

const homeMatch = new HomeMatch();

type OpenMatch = {
  /** What the address names. */
  id: string | undefined;
  /** Null when there is none, undefined while that isn't known. */
  match: LibraryVideo | null | undefined;
};

/** The match of the address; without one the first that waits in the New pile. */
export function useOpenMatch(): OpenMatch {
  const { pathname, key } = useLocation();
  const id = idInAddress(pathname);
  const videos = useLibraryVideos();
  const settling = useStore(triageStatus.store, (status) => status.settling);
  const match = useMemo(() => {
    if (!videos) return undefined;
    if (id) return matchWithId(videos, id) ?? null;
    const isBeingDeleted = (path: string) => settling.get(path) === 'delete';
    return homeMatch.choose({ videos, waiting: newMatches(videos, settling), isBeingDeleted }, key);
  }, [id, videos, settling, key]);
  return { id, match };
}

import { useMemo } from 'react';
import { useStore } from 'zustand';
import { useLibraryVideos } from '../app/library-lists.ts';
import { useMatchInAddress } from '../video-player/match-in-address.ts';
import { newMatches, triageStatus } from './triage/match-triage.ts';

/** The match of the address; without one the first that waits in the New pile. */
export function useOpenMatch(): ReturnType<typeof useMatchInAddress> {
  const addressed = useMatchInAddress();
  const videos = useLibraryVideos();
  const settling = useStore(triageStatus.store, (status) => status.settling);
  const firstNew = useMemo(() => videos && (newMatches(videos, settling)[0] ?? null), [videos, settling]);
  return addressed.id ? addressed : { id: undefined, match: firstNew ?? undefined };
}

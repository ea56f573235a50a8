/*
 * Fetches the saved figures by video path and flattens the answer into one object that can be read
 * while loading or when nothing was saved: the figures are then undefined and the source is
 * 'none'.
 */
import { useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import type { LeetifyMatch } from '../../../shared/records/leetify.ts';
import { procedures } from '../../app/rpc/procedures.ts';

export type LeetifyFigures = Pick<LeetifyMatch, 'roundResults' | 'rounds' | 'openingDuels' | 'povPlayerStats'> & {
  povPlayerSteamId?: string;
  source: 'snapshot' | 'none';
  isLoading: boolean;
};

/** What Leetify knows about the match, as far as it was saved with it. */
export function useLeetifyFigures(videoPath: string): LeetifyFigures {
  const { data, isLoading } = useQuery(
    procedures.leetify.getSnapshot.queryOptions({ videoPath }, { staleTime: Infinity }),
  );
  // `useTimeline` lists this object among its memo dependencies, so a new one on each render would
  // rebuild the whole timeline.
  return useMemo(() => {
    const { roundResults, rounds, openingDuels, povPlayerStats } = data?.snapshot ?? {};
    // An empty list counts as present, since arrays are truthy.
    const hasAny = [roundResults, rounds, openingDuels, povPlayerStats].some(Boolean);
    return {
      roundResults,
      rounds,
      openingDuels,
      povPlayerStats,
      povPlayerSteamId: data?.povPlayerSteamId ?? undefined,
      source: hasAny ? 'snapshot' : 'none',
      isLoading,
    };
  }, [data, isLoading]);
}

import { useQuery } from '@tanstack/react-query';
import type { DemoSnapshot } from '../../shared/records/demo-snapshot.ts';
import { artifactIdentityOf, demoSummaryOf } from '../../shared/replay/demo-stamps.ts';
import { client } from '../app/rpc/procedures.ts';

/** Asked once for each replay that is made of the match's demo. */
const about = (name: string, videoPath: string, snapshot: DemoSnapshot | undefined) => ({
  queryKey: [name, videoPath, artifactIdentityOf(demoSummaryOf(snapshot))],
  enabled: Boolean(snapshot?.sync),
  // One that couldn't be read may be there the next time.
  staleTime: ({ state }: { state: { data?: unknown } }) => (state.data === null ? 0 : Infinity),
});

/** The match's table of rounds; null where there is none to read. */
export const useMatchInfo = (videoPath: string, snapshot: DemoSnapshot | undefined) =>
  useQuery({
    ...about('match info', videoPath, snapshot),
    queryFn: ({ signal }) => client.demo.getMatchInfo.query({ videoPath }, { signal }),
  });

/** What the match's replay tells about all of it; undefined while there is none. */
export function useMatchFacts(videoPath: string, snapshot: DemoSnapshot | undefined) {
  const { data: info } = useMatchInfo(videoPath, snapshot);
  const { data: kills } = useQuery({
    ...about('match kills', videoPath, snapshot),
    queryFn: ({ signal }) => client.demo.getKills.query({ videoPath }, { signal }),
  });
  return { rounds: info?.rounds, tickrate: info?.tickrate, kills: kills ?? undefined };
}

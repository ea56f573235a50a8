import { useQuery } from '@tanstack/react-query';
import type { DemoSnapshot } from '../../shared/records/demo-snapshot.ts';
import { procedures } from '../app/rpc/procedures.ts';

/** What the match's replay tells about all of it; undefined while there is none. */
export function useMatchFacts(videoPath: string, snapshot: DemoSnapshot | undefined) {
  const options = { enabled: Boolean(snapshot?.sync), staleTime: Infinity };
  const { data: info } = useQuery(procedures.demo.getMatchInfo.queryOptions({ videoPath }, options));
  const { data: kills } = useQuery(procedures.demo.getKills.queryOptions({ videoPath }, options));
  return { rounds: info?.rounds, tickrate: info?.tickrate, kills: kills ?? undefined };
}

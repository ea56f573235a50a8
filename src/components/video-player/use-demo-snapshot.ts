import { keepPreviousData, skipToken, useQuery } from '@tanstack/react-query';
import type { DemoSnapshot } from '../../shared/records/demo-snapshot.ts';
import type { LibraryVideo } from '../../shared/records/library.ts';
import { procedures } from '../app/rpc/procedures.ts';

/** What is known from the match's demo; asked again whenever the library says that it has changed. */
export function useDemoSnapshot({ path, demo }: LibraryVideo): DemoSnapshot | undefined {
  const options = procedures.demo.getSnapshot.queryOptions(demo ? { videoPath: path } : skipToken, {
    staleTime: 60_000,
  });
  const { data } = useQuery({
    ...options,
    queryKey: [...options.queryKey, demo?.artifactStamp] as unknown as typeof options.queryKey,
    placeholderData: keepPreviousData,
  });
  return data ?? undefined;
}

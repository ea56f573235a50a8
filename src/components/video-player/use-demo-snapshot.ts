import { useQuery } from '@tanstack/react-query';
import type { DemoSnapshot } from '../../shared/records/demo-snapshot.ts';
import type { LibraryVideo } from '../../shared/records/library.ts';
import { client } from '../app/rpc/procedures.ts';

/** What is known from the match's demo; asked again whenever the library says that it has changed. */
export function useDemoSnapshot({ path, demo }: LibraryVideo): DemoSnapshot | undefined {
  const { data } = useQuery({
    queryKey: ['demo snapshot', path, demo?.artifactStamp],
    queryFn: () => client.demo.getSnapshot.query({ videoPath: path }),
    enabled: demo !== undefined,
    staleTime: 60_000,
    // A new sync must not take the board away for a moment; a demo that is gone does.
    placeholderData: (previous, query) => (demo && query?.queryKey[1] === path ? previous : undefined),
  });
  return data ?? undefined;
}

import { type QueryKey, useQuery, type UseQueryOptions } from '@tanstack/react-query';
import { useSubscription } from '@trpc/tanstack-react-query';

type Progress<T> = {
  value: T | undefined;
  /** False until the main process has said anything at all. */
  known: boolean;
};

/** What was pushed is newer than any answer, even one that arrives later. */
function currentProgress<T>(pushed: T | undefined, answer: T | undefined, answered: boolean): Progress<T> {
  return pushed === undefined ? { value: answer, known: answered } : { value: pushed, known: true };
}

/** A value that a query answers once and a subscription then keeps up to date. */
export function useProgress<T, E, K extends QueryKey>(
  query: UseQueryOptions<T, E, T, K>,
  changes: Parameters<typeof useSubscription<T, E>>[0],
): Progress<T> {
  const { data: pushed } = useSubscription(changes);
  const { data: answer, isFetchedAfterMount } = useQuery({ ...query, gcTime: 0, staleTime: 0 });
  return currentProgress(pushed, answer, isFetchedAfterMount);
}

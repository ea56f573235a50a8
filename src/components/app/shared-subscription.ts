import { useSyncExternalStore } from 'react';

type Observer<T> = { onData(value: T): void; onError(error: unknown): void };
type Upstream = { unsubscribe(): void };

/**
 * One subscription for however many screens read it, open while any does:
 *
 *     export const useGameState = sharedSubscription<GameState>('app.state', (observer) =>
 *       client.app.state.subscribe(undefined, observer),
 *     );
 *
 * `useGameState()` is the latest value, null before the first. `useGameState.useSelect((state) => state?.map)` draws
 * again only when that part changes; it has to pick what is there, not make something new.
 */
export function sharedSubscription<T>(name: string, open: (observer: Observer<T>) => Upstream) {
  let latest: T | null = null;
  let upstream: Upstream | undefined;
  const readers = new Set<() => void>();

  const subscribe = (reader: () => void) => {
    readers.add(reader);
    upstream ??= open({
      onData(value) {
        latest = value;
        for (const notify of readers) notify();
      },
      onError: (error) => console.error(`${name} ended:`, error),
    });
    return () => {
      readers.delete(reader);
      if (readers.size > 0) return;
      upstream?.unsubscribe();
      upstream = undefined;
    };
  };
  const getLatest = () => latest;

  return Object.assign(() => useSyncExternalStore(subscribe, getLatest), {
    useSelect: <Part>(select: (value: T | null) => Part) => useSyncExternalStore(subscribe, () => select(latest)),
    /** For code outside screens. */
    subscribe,
    getLatest,
  });
}

import { type ComponentType, use } from 'react';

const forgetFailures = new Set<() => void>();

/** A new chance for every screen whose code didn't come. */
export function forgetFailedScreens() {
  for (const forget of forgetFailures) forget();
}

/** A component whose code is fetched when it is first shown, or earlier with `preload`. */
export type Screen<Props extends object = object> = ComponentType<Props> & {
  preload(): Promise<void>;
  isLoaded(): boolean;
};

/** Unlike `lazy` it fetches again after a failure, when its boundary gives it a new chance. */
export function screen<Props extends object>(load: () => Promise<ComponentType<Props>>): Screen<Props> {
  let loading: (Promise<ComponentType<Props>> & { status?: string }) | undefined;
  const forget = () => {
    forgetFailures.delete(forget);
    loading = undefined;
  };
  const start = () => {
    if (loading) return loading;
    const started = load();
    started.then(
      // React reads a promise marked like this at once; any other would show the boundary's fallback first.
      (value) => Object.assign(started, { status: 'fulfilled', value }),
      (reason: unknown) => {
        // Kept: React asks a waiting screen again and again, and to fetch each time would never end.
        void Object.assign(started, { status: 'rejected', reason });
        forgetFailures.add(forget);
      },
    );
    return (loading = started);
  };
  // Always through `use`: React fails where it waited in one render and isn't asked again in the next.
  const LazyScreen = (props: Props) => {
    const Loaded = use(start());
    return <Loaded {...props} />;
  };
  return Object.assign(LazyScreen, {
    preload() {
      if (loading?.status === 'rejected') forget();
      return start().then(
        () => {},
        () => {},
      );
    },
    isLoaded: () => loading?.status === 'fulfilled',
  });
}

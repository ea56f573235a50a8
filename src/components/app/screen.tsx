import { type ComponentType, use } from 'react';

/** A component whose code is fetched when it is first shown, or earlier with `preload`. */
export type Screen<Props extends object = object> = ComponentType<Props> & {
  preload(): Promise<void>;
  isLoaded(): boolean;
};

/** Unlike `lazy` it fetches again after a failure, when its boundary gives it a new chance. */
export function screen<Props extends object>(load: () => Promise<ComponentType<Props>>): Screen<Props> {
  let loading: (Promise<ComponentType<Props>> & { status?: string }) | undefined;
  const start = () => {
    if (loading) return loading;
    const started = load();
    started.then(
      // React reads a promise marked like this at once; any other would show the boundary's fallback first.
      (value) => Object.assign(started, { status: 'fulfilled', value }),
      () => (loading = undefined),
    );
    return (loading = started);
  };
  // Always through `use`: React fails where it waited in one render and isn't asked again in the next.
  const LazyScreen = (props: Props) => {
    const Loaded = use(start());
    return <Loaded {...props} />;
  };
  return Object.assign(LazyScreen, {
    preload: () =>
      start().then(
        () => {},
        () => {},
      ),
    isLoaded: () => loading?.status === 'fulfilled',
  });
}

import { type ComponentType, use } from 'react';

/** A component whose code is fetched when it is first shown, or earlier with `preload`. */
export type Screen<Props extends object = object> = ComponentType<Props> & {
  preload(): Promise<void>;
  isLoaded(): boolean;
};

/** Unlike `lazy` it fetches again after a failure, when its boundary gives it a new chance. */
export function screen<Props extends object>(load: () => Promise<ComponentType<Props>>): Screen<Props> {
  let loading: Promise<ComponentType<Props>> | undefined;
  let loaded: ComponentType<Props> | undefined;
  const start = () => {
    loading ??= load().then(
      (component) => (loaded = component),
      (error: unknown) => {
        loading = undefined;
        throw error;
      },
    );
    return loading;
  };
  const LazyScreen = (props: Props) => {
    // Even a promise that is kept already would show the boundary's fallback first.
    const Loaded = loaded ?? use(start());
    return <Loaded {...props} />;
  };
  return Object.assign(LazyScreen, {
    preload: () =>
      start().then(
        () => {},
        () => {},
      ),
    isLoaded: () => loaded !== undefined,
  });
}

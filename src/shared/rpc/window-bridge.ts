export type CaptureWindows = {
  /** Opens one more window at a route such as `/library` and answers its id. */
  open(route: string): Promise<number>;
  close(id: number): Promise<void>;
  closeAll(): Promise<void>;
};

export type WindowRect = { x: number; y: number; width: number; height: number };

/** What the shell gives every page of the window beside the procedures. */
export type WindowBridge = {
  /** Two letters, or empty when the system doesn't say. */
  localeCountry: string;
  controlSimStart(setup: unknown): Promise<unknown>;
  controlSimRun(scope: string, token: number, maxSteps: number, budgetMs: number): Promise<unknown>;
  controlSimFree(scope: string, token: number): Promise<unknown>;
  controlSimSetFocus(scope: string, token: number, focus: number): Promise<unknown>;
  controlSimAssetIdentity(map: string): Promise<unknown>;
  flashFootprint(map: string, x: number, y: number, z: number, maxRange?: number): Promise<unknown>;
  flashBake(map: string): Promise<unknown>;
  mapControlBakedRound(videoPath: string, round: number): Promise<unknown>;
  /** For developers: more windows beside the main one, to be looked at from outside. */
  devCaptureWindow: CaptureWindows;
  /** Hears of a clicked match notification; answers how to stop. */
  onOpenMatchFromNotification(
    listener: (videoId: string, timeSeconds: number | undefined, recap: boolean) => void,
  ): () => void;
  /** The path of a dropped or picked file, empty when it has none. */
  getPathForFile(file: File): Promise<string>;
  /** A PNG file of what a part of the window shows, given in its pixels. Missing where the shell can't look. */
  grabPicture?(rect: WindowRect): Promise<Uint8Array<ArrayBuffer> | null>;
};

type Link = {
  invoke(channel: string, ...args: unknown[]): Promise<unknown>;
  listen(channel: string, listener: (...args: never[]) => void): () => void;
};

/** The same bridge over whatever a shell has between its page and the main process. */
export function createWindowBridge(
  { invoke, listen }: Link,
  own: Pick<WindowBridge, 'localeCountry' | 'devCaptureWindow' | 'getPathForFile' | 'grabPicture'>,
): WindowBridge {
  const calls =
    (channel: string) =>
    (...args: unknown[]) =>
      invoke(`tolvanex:${channel}`, ...args);
  return {
    ...own,
    controlSimStart: calls('los-native:sim-start'),
    controlSimRun: calls('los-native:sim-run'),
    controlSimFree: calls('los-native:sim-free'),
    controlSimSetFocus: calls('los-native:sim-set-focus'),
    controlSimAssetIdentity: calls('los-native:asset-identity'),
    flashFootprint: calls('los-native:flash'),
    flashBake: calls('los-native:flash-bake'),
    mapControlBakedRound: calls('mapcontrol:baked-round'),
    onOpenMatchFromNotification: (listener) => listen('tolvanex:open-match-from-notification', listener),
  };
}

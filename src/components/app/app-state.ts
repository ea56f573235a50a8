/*
 * Turns subscriptions of the rpc client into shared sources of live state, which components use as
 * hooks. Each pairs a name with a function that starts the subscription; the observer goes to the
 * client as it is, since every message is a whole state and needs no merging.
 */
import type { SetupHealth } from '../../shared/records/app-health.ts';
import type { DiskStatus } from '../../shared/records/disk-status.ts';
import type { GameState, SessionIgnoreStatus } from '../../shared/records/game-state.ts';
import type { ProcessingStatus } from '../../shared/records/processing-status.ts';
import { client } from './rpc/procedures.ts';
import { sharedSubscription } from './shared-subscription.ts';

export const useGameState = sharedSubscription<GameState>('app.state', (observer) =>
  client.app.state.subscribe(undefined, observer),
);

/**
 * False also while no state has arrived, so it can't tell "not running" from "not known yet".
 */
export const useCs2Running = () => useGameState.useSelect((state) => state?.cs2Running ?? false);

export const useIgnoreStatus = sharedSubscription<SessionIgnoreStatus>('app.ignoreStatus', (observer) =>
  client.app.ignoreStatus.subscribe(undefined, observer),
);

export const useSetupHealth = sharedSubscription<SetupHealth>('app.setupHealth', (observer) =>
  client.app.setupHealth.subscribe(undefined, observer),
);

/**
 * Also read outside components, through `subscribe` and `getLatest`.
 */
export const useDiskStatus = sharedSubscription<DiskStatus>('disk.monitor', (observer) =>
  client.disk.monitor.subscribe(undefined, observer),
);

/** How far the match that was played last is on its way into the library. */
export const useSaveStatus = sharedSubscription<ProcessingStatus>('video.saveStatus', (observer) =>
  client.video.saveStatus.subscribe(undefined, observer),
);

import type { SessionIgnoreStatus } from '../../../shared/records/game-state.ts';
import { useGameState, useIgnoreStatus } from '../app-state.ts';
import { type LiveFacts, liveStatus } from './live-status.ts';

const notRunning: SessionIgnoreStatus = { state: 'off', unavailable: 'cs2-not-running' };

/** What the app is doing about the game right now. */
export function useLiveStatus() {
  const game = useGameState();
  const ignore = useIgnoreStatus() ?? notRunning;
  const onServer = game?.onGameServer ?? false;
  const cs2Open = game?.cs2Running ?? false;
  const link: LiveFacts['link'] = undefined;
  return {
    ignore,
    onServer,
    isConnected: cs2Open,
    ...liveStatus({ cs2Open, onServer, link, ignore, savingReady: true }),
  };
}

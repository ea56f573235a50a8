import { useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import type { SessionIgnoreStatus } from '../../../shared/records/game-state.ts';
import { useCs2Running, useDiskStatus, useGameState, useIgnoreStatus, useSetupHealth } from '../app-state.ts';
import { procedures, queryClient } from '../rpc/procedures.ts';
import { liveStatus } from './live-status.ts';

const notRunning: SessionIgnoreStatus = { state: 'off', unavailable: 'cs2-not-running' };

/** Most of it is told. A config that is put right outside the app isn't. */
const linkCheckMs = 30_000;

function useGameLink() {
  const cs2Running = useCs2Running();
  const onServer = useGameState.useSelect((state) => state?.onGameServer);
  const connection = useSetupHealth.useSelect((health) => health?.connection);
  useEffect(() => {
    void queryClient.invalidateQueries(procedures.gsi.status.pathFilter(), { cancelRefetch: false });
  }, [cs2Running, onServer, connection]);
  return useQuery(procedures.gsi.status.queryOptions(undefined, { refetchInterval: linkCheckMs })).data;
}

/** What the app is doing about the game right now. */
export function useLiveStatus() {
  // Only what it tells of: the game reports several times a second.
  const cs2Open = useCs2Running();
  const onServer = useGameState.useSelect((state) => state?.onGameServer ?? false);
  const link = useGameLink();
  const savingReady = !useDiskStatus.useSelect((disk) => disk?.isRecordingBlocked ?? false);
  const ignore = useIgnoreStatus() ?? notRunning;
  return {
    ignore,
    onServer,
    isConnected: link?.status === 'connected',
    ...liveStatus({ cs2Open, onServer, link, ignore, savingReady }),
  };
}

import { useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import type { SessionIgnoreStatus } from '../../../shared/records/game-state.ts';
import { useCs2Running, useDiskStatus, useGameState, useIgnoreStatus } from '../app-state.ts';
import { procedures, queryClient } from '../rpc/procedures.ts';
import { liveStatus } from './live-status.ts';

const notRunning: SessionIgnoreStatus = { state: 'off', unavailable: 'cs2-not-running' };

/** A game that falls silent sends nothing that would tell. */
const linkCheckMs = { open: 5000, closed: 30_000 };

function useGameLink() {
  const cs2Running = useCs2Running();
  const map = useGameState.useSelect((state) => state?.map);
  useEffect(() => {
    void queryClient.invalidateQueries(procedures.gsi.status.pathFilter(), { cancelRefetch: false });
  }, [cs2Running, map]);
  return useQuery(
    procedures.gsi.status.queryOptions(undefined, { refetchInterval: linkCheckMs[cs2Running ? 'open' : 'closed'] }),
  ).data;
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

import { useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import type { SessionIgnoreStatus } from '../../../shared/records/game-state.ts';
import { useDiskStatus, useGameState, useIgnoreStatus } from '../app-state.ts';
import { procedures, queryClient } from '../rpc/procedures.ts';
import { liveStatus } from './live-status.ts';

const notRunning: SessionIgnoreStatus = { state: 'off', unavailable: 'cs2-not-running' };

/** A game that falls silent sends nothing that would tell. */
const linkCheckMs = { open: 5000, closed: 30_000 };

function useGameLink() {
  const { cs2Running, map } = useGameState() ?? {};
  useEffect(() => {
    void queryClient.invalidateQueries(procedures.gsi.status.pathFilter(), { cancelRefetch: false });
  }, [cs2Running, map]);
  return useQuery(
    procedures.gsi.status.queryOptions(undefined, { refetchInterval: linkCheckMs[cs2Running ? 'open' : 'closed'] }),
  ).data;
}

/** What the app is doing about the game right now. */
export function useLiveStatus() {
  const game = useGameState();
  const link = useGameLink();
  const savingReady = !useDiskStatus.useSelect((disk) => disk?.isRecordingBlocked ?? false);
  const ignore = useIgnoreStatus() ?? notRunning;
  const onServer = game?.onGameServer ?? false;
  const cs2Open = game?.cs2Running ?? false;
  return {
    ignore,
    onServer,
    isConnected: link?.status === 'connected',
    ...liveStatus({ cs2Open, onServer, link, ignore, savingReady }),
  };
}

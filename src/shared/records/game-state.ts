import type { GameMode, Side } from './basics.ts';
import type { MatchEvent } from './match-event.ts';

export type GameState = {
  cs2Running: boolean;
  onGameServer: boolean;
  onPracticeServer: boolean;
  minimizedToTray: boolean;
  map: string | null;
  gameMode: GameMode | null;
  /** Wall-clock ms. */
  gameStartTime: number | null;
  gameEndTime: number | null;
  playerSteamId: string | null;
  playerTeam: Side | null;
  ctScore: number;
  tScore: number;
  gameEvents: MatchEvent[];
};

/** "Ignore this session": keeps a practice server from being taken for a match. */
export type SessionIgnoreStatus = {
  state: 'off' | 'waiting' | 'ignoring';
  mapName?: string;
  /** Why it can't be turned on now. */
  unavailable?: 'cs2-not-running' | 'match-recording' | 'real-match-server' | 'broken';
  /** The session under way was taken for a match and has been dropped. */
  dropped?: boolean;
};

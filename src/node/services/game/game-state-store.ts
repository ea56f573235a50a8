import type { GameState } from '../../../shared/records/game-state.ts';
import type { AppEvents } from '../../app-events.ts';

const noMatch = {
  map: null,
  gameMode: null,
  gameStartTime: null,
  gameEndTime: null,
  playerSteamId: null,
  playerTeam: null,
  ctScore: 0,
  tScore: 0,
  gameEvents: [],
} satisfies Partial<GameState>;

/** What the whole app knows about the running game. */
export class GameStateStore {
  private state: GameState = {
    cs2Running: false,
    onGameServer: false,
    onPracticeServer: false,
    minimizedToTray: false,
    ...noMatch,
  };
  private readonly appEvents: AppEvents;

  constructor({ appEvents }: { appEvents: AppEvents }) {
    this.appEvents = appEvents;
  }

  getState(): GameState {
    return { ...this.state, gameEvents: [...this.state.gameEvents] };
  }

  setState(changes: Partial<GameState>) {
    this.state = { ...this.state, ...changes };
    this.appEvents.emit('stateChanged', this.getState());
  }

  /** Forgets the match, not the game: whether it runs, and where, stays known. */
  clearState() {
    this.setState(noMatch);
  }

  isInGame() {
    return this.state.cs2Running && this.state.onGameServer;
  }

  /** Heavy background work waits while this is true. */
  isInLiveMatch() {
    return this.isInGame() && !this.state.onPracticeServer;
  }
}

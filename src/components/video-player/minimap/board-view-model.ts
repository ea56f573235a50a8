import type { Side } from '../../../shared/records/basics.ts';

/** What the user has switched on, by match: opening it again brings it back, and live sessions share it. */
export type BoardViewState = {
  showMapControl: boolean;
  showLoS: boolean;
  controlPerspective: string;
  /** Missing while all is known. */
  fogTeams?: Record<Side, boolean>;
  showTrails: boolean;
  trailSeconds: number;
  autoCamera: boolean;
  /** The floor shown, or null to follow the players. */
  levelPin2d: number | null;
};

export const plainBoardView: BoardViewState = {
  showMapControl: false,
  showLoS: false,
  controlPerspective: 'overview',
  showTrails: true,
  trailSeconds: 4,
  autoCamera: false,
  levelPin2d: null,
};

type Host = {
  /** Off while the view follows somebody else's. */
  mayWrite(): boolean;
  write(view: BoardViewState): void;
};

/** One board's settings. Only what the user changes here is kept, never what was restored or came from others. */
export class BoardViewModel {
  private state: BoardViewState;
  private readonly listeners = new Set<() => void>();
  private readonly host: Host;

  constructor(restored: BoardViewState, host: Host) {
    this.state = restored;
    this.host = host;
  }

  readonly get = () => this.state;

  readonly subscribe = (listener: () => void) => {
    this.listeners.add(listener);
    return () => {
      this.listeners.delete(listener);
    };
  };

  change(changes: Partial<BoardViewState>) {
    this.apply(changes);
    if (this.host.mayWrite()) this.host.write(this.state);
  }

  /** For a shared view: only the fields that came with it. */
  apply(changes: Partial<BoardViewState>) {
    this.state = { ...this.state, ...changes };
    for (const listener of this.listeners) listener();
  }
}

import type { UsageKey } from '../../usage/usage-events.ts';

/** `pov` is the recording, the others are the board instead of it. */
export type ReplayView = 'pov' | '2d' | '3d';

export type ReplayViewState = {
  /** The board is on at all. */
  shown: boolean;
  /** Small over the recording, or in its place. */
  mode: 'overlay' | 'full';
  board: '2d' | '3d';
};

/** Who asked for another view. What came from a live session is never sent back to it. */
export type ViewMethod = 'rail' | 'keyboard' | 'live';

/** What the page knows, and wants to know, when the view changes. */
export type ViewHost = {
  /** Only a live session changes the view. */
  viewLocked?: boolean;
  /** The page shows the full 2D board and nothing else: leaving that leaves the page. */
  lockFull2d?: boolean;
  onExit?(): void;
  onViewChange?(view: ReplayView): void;
  sendLiveView?(view: ReplayView): void;
  capture(event: UsageKey, properties: Record<string, unknown>): void;
};

export const viewOf = ({ shown, mode, board }: ReplayViewState): ReplayView =>
  shown && mode === 'full' ? board : 'pov';

/** Which of recording and board the page shows. */
export class ReplayViewModel {
  private state: ReplayViewState;
  private readonly listeners = new Set<() => void>();
  private host: ViewHost;

  constructor(host: ViewHost, initial: Partial<ReplayViewState> = {}) {
    this.host = host;
    this.state = { shown: true, mode: 'overlay', board: '2d', ...initial };
  }

  readonly get = () => this.state;

  readonly view = () => viewOf(this.state);

  readonly subscribe = (listener: () => void) => {
    this.listeners.add(listener);
    return () => {
      this.listeners.delete(listener);
    };
  };

  setHost(host: ViewHost) {
    this.host = host;
  }

  /** As a match is opened with: nobody has switched anything. */
  restore(state: Partial<ReplayViewState>) {
    this.change(state);
  }

  setReplayView(view: ReplayView, method: ViewMethod = 'rail') {
    const { viewLocked, lockFull2d, onExit } = this.host;
    const isLive = method === 'live';
    if (viewLocked && !isLive) return;
    if (view !== 'pov') {
      if (!this.state.shown && !isLive) this.tellToggled(true, method);
      this.change({ shown: true, mode: 'full', board: view });
    } else if (lockFull2d) {
      this.change({ shown: false });
      if (!isLive) onExit?.();
      return;
    } else {
      if (!isLive) this.tellToggled(false, method);
      this.change({ shown: false });
    }
    if (!isLive) this.tellView();
  }

  /** The small board, on or off. It comes back small, also after a full one. */
  toggleOverlay() {
    if (this.host.viewLocked) return;
    const shown = !this.state.shown;
    this.tellToggled(shown, 'rail');
    this.change({ shown, mode: 'overlay' });
    this.tellView();
  }

  /** Between the small board and the full one; turns it on where it was off. */
  toggleMapMode() {
    const { shown, mode } = this.state;
    if (this.exits()) return;
    if (shown) this.change({ mode: mode === 'full' ? 'overlay' : 'full' });
    else {
      this.tellToggled(true, 'keyboard');
      this.change({ shown: true });
    }
    this.tellView();
  }

  toggleReplay() {
    if (this.exits()) return;
    const shown = !this.state.shown;
    this.tellToggled(shown, 'keyboard');
    this.change({ shown });
    this.tellView();
  }

  private exits() {
    const { lockFull2d, onExit } = this.host;
    if (!lockFull2d || !onExit) return false;
    this.change({ shown: false });
    onExit();
    return true;
  }

  private tellToggled(enabled: boolean, method: ViewMethod) {
    this.host.capture('REPLAY_TOGGLED', { enabled, method });
  }

  private tellView() {
    const { onViewChange, sendLiveView } = this.host;
    const view = this.view();
    onViewChange?.(view);
    sendLiveView?.(view);
  }

  private change(changes: Partial<ReplayViewState>) {
    this.state = { ...this.state, ...changes };
    for (const listener of this.listeners) listener();
  }
}

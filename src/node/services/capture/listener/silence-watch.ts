/*
 * Looks at regular intervals whether a running game is being heard and reports it to the
 * diagnostics. Each look derives one of three states from the game state and the link, and
 * compares it with the state of the look before. Silence is reported at every look, the other two
 * states only when they are new.
 */
import type { GameState } from '../../../../shared/records/game-state.ts';
import type { Diagnostics } from '../../logging/diagnostics.ts';
import { watchdogMs } from '../tuning.ts';
import type { GameLink } from './game-link.ts';

type Needs = {
  link: GameLink;
  gameState: { getState(): Pick<GameState, 'cs2Running'> };
  diagnostics: Diagnostics;
};

/** Notes when a running game sends nothing: then no match can be saved. */
export class SilenceWatch {
  private lastState: 'idle' | 'silent' | 'receiving' = 'idle';
  private timer: NodeJS.Timeout | undefined;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  start() {
    // A second start keeps the timer that is there, and unref() lets the process exit while it is
    // set.
    this.timer ??= setInterval(() => this.look(), watchdogMs).unref();
    this.needs.diagnostics('gsi.watchdog', 'ok', { note: 'watchdog started', interval_s: watchdogMs / 1000 });
  }

  stop() {
    clearInterval(this.timer);
  }

  look() {
    const { link, gameState, diagnostics } = this.needs;
    const state = !gameState.getState().cs2Running ? 'idle' : link.isSilent() ? 'silent' : 'receiving';
    // Has to be compared before lastState is overwritten on the next line.
    const isNews = state !== this.lastState;
    this.lastState = state;
    const { postsTotal } = link;
    if (state === 'silent') {
      // Null means that no post has come yet, which is told in words instead of seconds.
      const silentMs = link.silentForMs();
      diagnostics('gsi.watchdog', 'warn', {
        note: 'CS2 is running but no GSI payload has arrived',
        payloads_total: postsTotal,
        silent_for_s: silentMs === null ? 'never_received' : Math.round(silentMs / 1000),
        likely_cause:
          postsTotal === 0
            ? 'config missing or CS2 not restarted since it was installed'
            : 'CS2 stopped sending, or the listener died',
      });
    } else if (isNews) diagnostics('gsi.watchdog', 'ok', { state, payloads_total: postsTotal });
  }
}

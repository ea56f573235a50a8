type Log = { info(message: string): void; error(message: string, cause?: unknown): void };

/** The saves that run now, as far as a quit has to know them. */
export type SavesInFlight = {
  count(): number;
  /** False when a paced save has more left than the given time. */
  canFinishWithin(ms: number): boolean;
  /** True once no save runs, false when the time is up before. */
  settled(timeoutMs: number): Promise<boolean>;
};

type Needs = {
  saves: SavesInFlight;
  /** Called for as long as a save holds the quit: hide the windows, tell the user. */
  onHold(): void;
  onHeld(outcome: { settled: boolean; waitedMs: number }): void;
  /** In their fixed order. Each is called again by the second pass, so each must be safe to call twice. */
  stops: readonly (() => void | Promise<void>)[];
  /** Last of all: what is still on its way to a service outside. */
  flushes: readonly (() => Promise<void>)[];
  quit(): void;
  log: Log;
  quitWaitMs: number;
  stopWaitMs: number;
};

const pause = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms).unref());

/**
 * Quitting in order. The shell asks before every quit and may be refused:
 * while a match video is still being saved, and until the services have stopped.
 * Each refusal ends in another quit request, so the same path is walked up to three times.
 */
export class QuitSequence {
  quitting = false;
  private quitDecided = false;
  private cleanedUp = false;
  private closing: Promise<void> | undefined;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  /** Answers whether the process may end now. */
  mayQuit(): boolean {
    const { saves, quitWaitMs, log } = this.needs;
    if (!this.quitDecided && saves.count() > 0) {
      this.quitDecided = true;
      if (saves.canFinishWithin(quitWaitMs)) {
        void this.hold();
        return false;
      }
      log.info(
        '[quit] a match video is saving at its pace with more left than a quit waits; it finishes on the next launch',
      );
    }
    if (this.closing && !this.cleanedUp) return false;
    this.quitting = true;
    if (!this.cleanedUp) log.info('App quitting - cleaning up services...');
    const stopping = this.needs.stops.map((stop) => this.attempt(stop));
    if (this.cleanedUp) return true;
    this.closing = this.close(stopping);
    return false;
  }

  private async hold() {
    const { saves, quitWaitMs, log, onHold, onHeld, quit } = this.needs;
    log.info('[quit] a match video is still saving; finishing it before quitting');
    const startedAt = performance.now();
    onHold();
    const settled = await saves.settled(quitWaitMs).catch(() => false);
    onHeld({ settled, waitedMs: Math.round(performance.now() - startedAt) });
    quit();
  }

  private async close(stopping: Promise<void>[]) {
    const { flushes, stopWaitMs, log, quit } = this.needs;
    // A service that hangs must not keep the app open.
    await Promise.race([Promise.all(stopping), pause(stopWaitMs)]);
    await Promise.race([Promise.all(flushes.map((flush) => this.attempt(flush))), pause(stopWaitMs)]);
    this.cleanedUp = true;
    log.info('All services cleaned up');
    quit();
  }

  private async attempt(work: () => void | Promise<void>) {
    try {
      await work();
    } catch (error) {
      this.needs.log.error('A service could not stop cleanly:', error);
    }
  }
}

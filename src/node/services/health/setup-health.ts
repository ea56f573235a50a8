/*
 * Gathers the issues that parts of the set-up raise, joins them with the state of the game
 * connection, and announces the result when it has changed. Raising, clearing, two app events and
 * a timer all end in `tell`, which compares a short text of the present state with the one last
 * told. `current` is worked out anew on each read.
 */
import type { GameConnection, SetupHealth as Health, SetupIssue } from '../../../shared/records/app-health.ts';
import type { AppEvents } from '../../app-events.ts';
import type { Diagnostics } from '../logging/diagnostics.ts';

type Needs = {
  connection(): GameConnection;
  appEvents: AppEvents;
  diagnostics: Diagnostics;
  now(): number;
};

const tellingEvents = ['stateChanged', 'gsiState'] as const;
/** A game that falls silent sends no event. */
const lookEveryMs = 30_000;

/** What stands in the way of saving matches, from all who find out. */
export class SetupHealth {
  /**
   * By part, so a new issue of a part takes the place of its former one.
   */
  private readonly issues = new Map<string, SetupIssue>();
  private told = '';
  private timer: NodeJS.Timeout | undefined;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  start() {
    for (const event of tellingEvents) this.needs.appEvents.on(event, this.look);
    this.timer = setInterval(this.look, lookEveryMs).unref();
    // Forced, so that a start is announced even if nothing differs from what was last told.
    this.tell(true);
  }

  stop() {
    for (const event of tellingEvents) this.needs.appEvents.off(event, this.look);
    clearInterval(this.timer);
  }

  get current(): Health {
    const issues = [...this.issues.values()];
    const isBlocked = issues.some(({ severity }) => severity === 'blocked');
    return {
      issues,
      severity: isBlocked ? 'blocked' : issues.length > 0 ? 'degraded' : null,
      connection: this.needs.connection(),
      checkedAt: this.needs.now(),
    };
  }

  /** The one issue that a part of the set-up may have at a time. */
  issueOf(part: 'library' | 'recording') {
    return {
      kind: () => this.issues.get(part)?.kind ?? null,
      raise: (issue: SetupIssue) => {
        this.issues.set(part, issue);
        this.tell();
      },
      clear: () => {
        // `delete` answers false when there was no issue, and then nothing needs telling.
        if (this.issues.delete(part)) this.tell();
      },
    };
  }

  /**
   * An arrow function in a field: `off` needs the very same function that `on` was given.
   */
  private readonly look = () => this.tell();

  private tell(force = false) {
    const health = this.current;
    const kinds = health.issues.map(({ kind }) => kind).join();
    // Leaves out `checkedAt`, which moves with the clock and would make each look count as news.
    const news = `${health.connection} ${kinds}`;
    if (news === this.told && !force) return;
    // Kept before the event goes out, so a listener that causes another look doesn't set off the
    // same news again.
    this.told = news;
    const level = health.severity === 'blocked' ? 'failed' : health.severity ? 'warn' : 'ok';
    this.needs.diagnostics('boot.health', level, { issues: kinds, severity: health.severity });
    this.needs.appEvents.emit('setupHealth', health);
  }
}

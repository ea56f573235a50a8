import type { DemoIntervention, DemoJob } from '../../../../shared/records/demo-job.ts';
import { mostRetries, retryDelayMs } from '../tuning.ts';
import type { DemoJobError } from './demo-job-error.ts';

/** What keeps a job from running now. */
export type Gate = {
  /** Wall-clock ms; infinite while only the user can open it. */
  nextAttemptAt: number;
  /** Tries that failed in a row. */
  failures: number;
  /** All tries are used up. */
  exhausted?: boolean;
  intervention?: DemoIntervention;
  deferCode?: string;
  /** The source hasn't published the demo yet. */
  pending?: boolean;
};

const delayAfter = (failures: number) => Math.min(retryDelayMs.cap, retryDelayMs.base * 2 ** (failures - 1));

/** When each video's job may run, in this run of the app. */
export class JobGates {
  private readonly gates = new Map<string, Gate>();

  of(videoPath: string): Gate | undefined {
    return this.gates.get(videoPath);
  }

  clear(videoPath: string) {
    this.gates.delete(videoPath);
  }

  /** Closes the gate after a failure that leaves hope. */
  close({ videoPath }: DemoJob, { kind, code, intervention, retryAfterMs }: DemoJobError, now: number) {
    const failures = this.of(videoPath)?.failures ?? 0;
    if (kind === 'intervention') {
      this.gates.set(videoPath, { nextAttemptAt: Infinity, failures, intervention });
    } else if (kind === 'deferred') {
      const nextAttemptAt = now + (retryAfterMs ?? delayAfter(1));
      this.gates.set(videoPath, { nextAttemptAt, failures, deferCode: code ?? 'deferred' });
    } else {
      const tries = failures + 1;
      const nextAttemptAt = now + (retryAfterMs ?? delayAfter(tries));
      const exhausted = tries > mostRetries;
      this.gates.set(videoPath, { nextAttemptAt, failures: tries, exhausted, pending: kind === 'pending' });
    }
  }

  /** Opens the gates that fit, and answers for which videos. */
  open(fits: (gate: Gate) => boolean): string[] {
    const opened = [...this.gates].filter(([, gate]) => fits(gate)).map(([videoPath]) => videoPath);
    for (const videoPath of opened) this.clear(videoPath);
    return opened;
  }
}

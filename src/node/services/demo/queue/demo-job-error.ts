import type { DemoIntervention } from '../../../../shared/records/demo-job.ts';

/**
 * `pending`: not published yet. `retryable`: may work next time. `permanent`: can't be had. `deferred`: has to wait, and
 * doesn't count as a try. `intervention`: only the user can go on.
 */
export type DemoFailureKind = 'pending' | 'retryable' | 'permanent' | 'deferred' | 'intervention';

type Details = {
  /** For code, such as `cs2_running`. */
  code?: string;
  intervention?: DemoIntervention;
  retryAfterMs?: number;
  cause?: unknown;
};

/** What a stage of a demo job throws when it can't go on. The message is for the user. */
export class DemoJobError extends Error {
  override name = 'DemoJobError';
  readonly kind: DemoFailureKind;
  readonly code: string | undefined;
  readonly intervention: DemoIntervention | undefined;
  readonly retryAfterMs: number | undefined;

  constructor(kind: DemoFailureKind, message: string, { code, intervention, retryAfterMs, cause }: Details = {}) {
    super(message, { cause });
    this.kind = kind;
    this.code = code;
    this.intervention = intervention;
    this.retryAfterMs = retryAfterMs;
  }
}

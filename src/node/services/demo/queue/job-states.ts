/*
 * Turns a demo job and its circumstances into the one state that the screens show. The checks run
 * by precedence: running work first, then a gate whose tries are used up, an open gate, an
 * intervention and at last a timed wait. Jobs that were given up and videos without a demo have
 * builders of their own, as no gate matters to them.
 */
import type { DemoIntervention, DemoJob, DemoJobState } from '../../../../shared/records/demo-job.ts';
import type { Gate } from './job-gates.ts';

export type ActiveJob = { job: DemoJob; progress?: number; intervention?: DemoIntervention };

type Circumstances = { gate: Gate | undefined; active: ActiveJob | undefined; inLiveMatch: boolean; now: number };

const basicsOf = ({ videoPath, source, stage, standalone, mapName }: DemoJob) => ({
  videoPath,
  source,
  stage,
  ...(standalone && { standalone }),
  ...(mapName && { mapName }),
});

/** A queued job as the screens show it. */
export function jobStateOf(job: DemoJob, { gate, active, inLiveMatch, now }: Circumstances): DemoJobState {
  const { lastError } = job;
  const basics = { ...basicsOf(job), ...(lastError && { error: lastError }) };
  if (active) {
    const { progress, intervention } = active;
    return { ...basics, state: intervention ? 'intervention' : 'active', progress, intervention };
  }
  // Comes before the check of the time: an exhausted gate has a finite nextAttemptAt too, and once
  // that had passed, the job would show as queued.
  if (gate?.exhausted) return { ...basics, state: 'failed', canRetry: true };
  const waitsForGame = { waitingForCs2Exit: inLiveMatch, blockedInGame: inLiveMatch };
  if (!gate || gate.nextAttemptAt <= now) return { ...basics, state: 'queued', ...waitsForGame };
  const { nextAttemptAt, intervention, deferCode, pending } = gate;
  // Such a gate waits until Infinity, so it has to be caught before a retryAt is shown.
  if (intervention) return { ...basics, state: 'intervention', intervention };
  return {
    ...basics,
    state: 'waiting-retry',
    waitKind: deferCode ? 'deferred' : pending ? 'pending' : 'retryable',
    pendingDemo: pending,
    retryAt: nextAttemptAt,
    ...waitsForGame,
  };
}

/** A job that was given up in this run of the app. */
export type FailedJob = { job: DemoJob; error: string; canRetry: boolean };

export const failedStateOf = ({ job, error, canRetry }: FailedJob): DemoJobState => ({
  ...basicsOf(job),
  state: 'failed',
  error,
  canRetry,
});

/**
 * No job stands behind this state, so source and stage are fixed values.
 */
export const unavailableStateOf = ([videoPath, error]: readonly [string, string]): DemoJobState => ({
  videoPath,
  source: 'valve',
  stage: 'resolve',
  state: 'unavailable',
  error,
});

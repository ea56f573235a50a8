/*
 * Turns a demo job into the flat state that the library shows, with a sentence for the user and
 * defaults for what the job leaves out. demoStateOf is the way in and has detailOf pick the
 * sentence. A match without a job gets the shared idle state.
 */
import type { DemoIntervention, DemoJobStage, DemoJobState } from '../../../shared/records/demo-job.ts';

/** What goes on with a match's demo. */
export type DemoState = {
  status: DemoJobState['state'] | 'none';
  pendingDemo: boolean;
  waitingForCs2Exit: boolean;
  detail: string;
  /** 0 to 1. */
  progress: number;
};

const stageWords: Record<DemoJobStage, string> = {
  resolve: 'Looking for its demo',
  download: 'Downloading its demo',
  parse: 'Reading its demo',
  enrich: 'Building its 2D replay',
};

const interventions: Record<DemoIntervention, string> = {
  'faceit-login': 'Sign in to Faceit to get its demo',
  'faceit-captcha': 'Faceit wants to know that you are human before it gives out the demo',
  'steam-login': 'Sign in to Steam to get its demo',
};

/**
 * The wait for CS2 is checked before the state, so it hides even an error. The switch has no
 * default, so a new state needs its own case.
 */
function detailOf({ state, stage, error, pendingDemo, waitingForCs2Exit, intervention }: DemoJobState): string {
  if (waitingForCs2Exit) return 'Its 2D replay is made once CS2 is closed';
  switch (state) {
    case 'active':
      return stageWords[stage];
    case 'intervention':
      return intervention ? interventions[intervention] : 'Its demo waits for you';
    case 'queued':
      return 'Its 2D replay comes after the matches ahead of it';
    case 'waiting-retry':
      // An unpublished demo comes before any error, and the job's own error before the stock
      // sentence.
      return pendingDemo ? "Its demo isn't published yet" : (error ?? "Its demo didn't come. It is tried again soon");
    case 'failed':
      return error ?? "Its demo couldn't be read";
    case 'unavailable':
      return error ?? 'There is no demo of this match';
  }
}

const idle: DemoState = { status: 'none', pendingDemo: false, waitingForCs2Exit: false, detail: '', progress: 0 };

export function demoStateOf(job: DemoJobState | undefined): DemoState {
  if (!job) return idle;
  const { state: status, pendingDemo = false, waitingForCs2Exit = false, progress = 0 } = job;
  return { status, pendingDemo, waitingForCs2Exit, detail: detailOf(job), progress };
}

import type { DemoOrigin, DemoSource } from './demo-snapshot.ts';

export type DemoJobStage = 'resolve' | 'download' | 'parse' | 'enrich';

/** What only the user can do. */
export type DemoIntervention = 'faceit-login' | 'faceit-captcha' | 'steam-login';

/** One queued demo, at most one per video; stored in the settings key `demoJobs`. */
export type DemoJob = {
  /** New for every revival. */
  jobId: string;
  videoPath: string;
  source: DemoSource;
  /** `local-<file name>` for a demo on disk. */
  sourceMatchId: string;
  shareCode?: string;
  origin?: DemoOrigin;
  /** Names the kept copy of an extracted demo without an origin. */
  extractId?: string;
  demoUrl?: string;
  demoFilePath?: string;
  /** The user's own file: never deleted. */
  localDemo?: boolean;
  /** The app's own file, which it may delete. */
  managedDemo?: boolean;
  fromKeptDemo?: boolean;
  /** The video exists only for this demo, and goes when the job is cancelled. */
  standalone?: boolean;
  /** Once parsed, look for a recording of the same match. */
  autoLink?: boolean;
  coachTarget?: { linkId: string; studentName: string };
  mapName?: string;
  /** Wall-clock ms, like the other times here. */
  videoTimestampMs?: number;
  videoStartTime?: number;
  matchStartMs?: number;
  /** Where the match's time came from. */
  dateSource?: string;
  stage: DemoJobStage;
  enqueuedAt: number;
  /** A sentence for the user. */
  lastError?: string;
  /** Parses again what already has a replay. */
  refresh?: boolean;
};

/** A video's demo work as the screens see it. */
export type DemoJobState = {
  videoPath: string;
  source: DemoSource;
  stage: DemoJobStage;
  state: 'queued' | 'active' | 'waiting-retry' | 'intervention' | 'failed' | 'unavailable';
  /** The demo came without a recording: its match appears once it is read. */
  standalone?: boolean;
  mapName?: string;
  /** Only while `waiting-retry`. */
  waitKind?: 'pending' | 'retryable' | 'deferred';
  /** 0 to 1, while downloading. */
  progress?: number;
  /** The source hasn't published the demo yet. */
  pendingDemo?: boolean;
  waitingForCs2Exit?: boolean;
  blockedInGame?: boolean;
  intervention?: DemoIntervention;
  error?: string;
  /** Wall-clock ms. */
  retryAt?: number;
  /** Only for `failed`. */
  canRetry?: boolean;
};

export type DemoPipelineStatus = {
  jobs: DemoJobState[];
  /** Videos of imported demos whose job has ended. */
  settledStandalone?: string[];
  /** Of the active job. */
  intervention?: DemoIntervention;
  steamConnected: boolean;
  steamAccountName?: string;
  /** The account is in a game elsewhere, so Valve's demos wait until then (wall-clock ms). */
  steamBusy?: { app: number; appName?: string; until: number };
};

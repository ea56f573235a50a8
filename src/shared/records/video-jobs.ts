import type { CompressionProbe } from './settings.ts';

/** Shrinking matches to their sound and 2D replay, one at a time. */
export type ConvertTo2DStatus = {
  jobs: {
    videoPath: string;
    phase: 'queued' | 'waiting' | 'converting';
    /** 0 to 1. */
    progress: number;
    /** Slowed while CS2 runs. */
    paced: boolean;
  }[];
  done: number;
};

export type ConvertTo2DOutcome =
  | { outcome: 'already-2d' }
  | { outcome: 'converted'; freedBytes: number; keptAudio: boolean };

export type CompressionJob = {
  videoPath: string;
  phase: string;
  /** 0 to 1. */
  progress: number;
  source: 'manual' | 'bulk' | 'auto';
  originalBytes: number;
};

export type CompressionOutcome =
  | { outcome: 'compressed'; freedBytes: number }
  /** Among the reasons: `already-small`, `insufficient-savings`. */
  | { outcome: 'skipped'; reason: string }
  /** Among the reasons: `user`, `shutdown`, `cs2-launched`. */
  | { outcome: 'cancelled'; reason: string };

export type CompressionEstimate = {
  eligibleCount: number;
  totalBytes: number;
  estimatedSavedBytes: number;
  estimatedSeconds: number;
  compressedCount: number;
  totalSavedBytes: number;
  probe: CompressionProbe | null;
  cs2Running: boolean;
};

import type { GameMode, Side } from './basics.ts';
import type { DemoSnapshot } from './demo-snapshot.ts';
import type { LeetifyMatch } from './leetify.ts';
import type { MatchEvent, MatchEventType } from './match-event.ts';
import type { Note } from './note.ts';
import type { PovRenderRecord, TheirViewRecord } from './pov-render.ts';

export type MatchMetadata = {
  /** A random UUID, or `cloud_pov_<id>` for a teammate's recording. */
  id: string;
  /** Such as `de_mirage`. */
  mapName: string;
  gameMode?: GameMode;
  /** Final score. */
  ctScore: number;
  tScore: number;
  playerTeam?: Side;
  /** End of the match, wall-clock ms. */
  timestamp: number;
};

/** By round number. */
export type RoundCalibration = Record<
  string,
  {
    /** Wall-clock ms. */
    absoluteTimestamp: number;
    /** Seconds left on the phase clock when the round began. */
    phaseEndsInAtStart: number;
    videoTimeSeconds: number;
  }
>;

/** Recorded in parts, the video goes on at this moment of its clock with what happened so much later. */
export type VideoCut = { atMs: number; lostMs: number };

export type MatchContext = { povPlayerSteamId?: string; povPlayerName?: string };

/** Live events compared with Steam's own timeline of the match. */
export type EventReconciliation = {
  source: 'steamTimeline';
  /** Wall-clock ms. */
  reconciledAt: number;
  sourceEvents: number;
  matchedEvents: number;
  addedEvents: number;
  addedByType: Partial<Record<MatchEventType, number>>;
};

/** `unreviewed` matches lie in the New pile. */
export type LifecycleBucket = 'unreviewed' | 'keep';

export type ReviewProgress = {
  watchedSeconds: number;
  totalSeconds: number;
  /** Wall-clock ms. */
  lastWatchedAt: number;
  /** `unreviewed` when missing. Old files may hold `archive` until they are migrated. */
  bucket?: LifecycleBucket | 'archive';
  /** Wall-clock ms. */
  bucketAssignedAt?: number;
};

export type CompressionRecord = { originalBytes: number; compressedBytes: number };

/** Ties the match to a transfer between coach and student. */
export type CoachingRecord = {
  transferId: string;
  /** The user's own part. */
  role: 'coach' | 'student';
  direction: 'coach_to_student' | 'student_to_coach';
  linkId?: string;
  matchKey?: string;
  displayName?: string;
  /** The video arrives segment by segment. */
  progressivePov?: boolean;
  /** All of the video is here. */
  povComplete?: boolean;
  notesRevision?: number;
  /** Wall-clock ms. */
  notesUpdatedAt?: number;
  notesReplaySent?: boolean;
};

export type ProMatchRef = {
  matchId: string;
  eventName: string;
  teamNames: [string, string];
  scores: [number, number];
  map: string;
  /** Wall-clock ms, like the other times here. */
  endedAt: number;
  hltvMatchUrl: string;
  acquiredAt: number;
  lastOpenedAt?: number;
  artifactVersion: number;
  artifactKey: string;
};

/**
 * The file `<name>.json` beside a match video. Each service writes its own blocks and copies every
 * other key through, also those not listed here.
 */
export type Sidecar = {
  /** 2; 1 or missing for files with older event shapes. */
  schemaVersion?: number;
  metadata?: MatchMetadata;
  /** Rising by `timestamp`. */
  events: MatchEvent[];
  notes?: Note[];
  /** Wall-clock ms of the first frame, on the clock of the events. */
  videoStartTime?: number;
  /** By time; missing when it was recorded in one go. */
  videoCuts?: VideoCut[];
  roundCalibration?: RoundCalibration;
  matchContext?: MatchContext;
  eventReconciliation?: EventReconciliation;
  /** The video holds sound only. */
  audioOnly?: boolean;
  /** The match has no recording of its own. */
  demoOnly?: boolean;
  demo?: DemoSnapshot;
  /** A demo file that the user pointed at; `entry` when it lies in an archive. */
  linkedDemo?: { path: string; entry?: string };
  /** `shiftMs` sums up all corrections of `videoStartTime`. */
  startRepair?: { shiftMs: number; lockMs: number; repairedAt: number };
  povRender?: PovRenderRecord;
  theirView?: TheirViewRecord;
  proMatch?: ProMatchRef;
  reviewProgress?: ReviewProgress;
  compression?: CompressionRecord;
  coaching?: CoachingRecord;
  coachStudent?: { linkId: string; studentName: string };
  /** The match package that it came from, or was exported to. */
  package?: { key: string; importedAt?: number; from?: string };
  leetify?: LeetifyMatch;
  youtubeVideoId?: string;
};

import type { ArtifactKill, ArtifactPlayer } from './artifact.ts';

export type DemoSource = 'valve' | 'faceit' | 'manual';

/** The match that a demo file on disk really comes from. */
export type DemoOrigin = { source: DemoSource; matchId: string };

/** `world`: game events. `pov`: the recorded picture. `povBase`: the same without the view term. */
export type ClockSpace = 'world' | 'pov' | 'povBase';

/** Correction in ms at a tick; linear between knots, held beyond the ends. */
export type ClockKnot = { tick: number; ms: number };

export type ViewClockCalibration = {
  /** Only version 4 is read. */
  version: number;
  /**
   * Flat triples: ticks since the last span's start, length in ticks, shift in hundredths of a
   * tick.
   */
  spans?: number[];
  /** Camera turns measured, and those taken into `spans`. */
  turns: number;
  accepted: number;
  failReason?: string;
  /** Modification time of the artifact it was measured against. */
  artifactMtimeMs?: number;
};

export type SyncCalibration = {
  /** Below 2 counts as no calibration. */
  version: number;
  /** Signature of the sync it was measured on; when that has changed, it counts for nothing. */
  basis: string;
  /** Wall-clock ms. */
  measuredAt: number;
  pov?: ClockKnot[];
  world?: ClockKnot[];
  view?: ViewClockCalibration;
  failReason?: string;
  /** Found by the wide search. */
  wide?: boolean;
  measured?: { pov: boolean; world: boolean };
  /** How many windows were measured. */
  windows?: { shots: number; deaths: number };
};

/** The tick of a round that its anchor stands on. */
export type AnchorSource = 'roundStart' | 'freezetimeEnd';

export type SyncAnchor = { round: number; tick: number; wallMs: number };

export type SyncQuality = {
  /** Only `good` is fit for linking and picture sync. */
  grade: 'good' | 'fair' | 'poor';
  pairedEvents: number;
  medianAbsMs: number;
  p95AbsMs: number;
};

/** Maps demo ticks onto the clock of the sidecar's `videoStartTime`. */
export type DemoSync = {
  /** 3 since the anchors carry demo rounds; older ones are upgraded at start. */
  syncVersion: number;
  /** `roundStart` when missing. */
  anchorSource?: AnchorSource;
  /** Demo round = sidecar round + this. */
  roundOffset: number;
  /** How far the live events run behind the game. */
  gsiLagMs: number;
  /** Read it through `tickrateOf`. */
  tickrate: number;
  /** At least one, rising by tick. */
  anchors: SyncAnchor[];
  /** Made from the demo alone: there is no recording to match. */
  synthetic?: boolean;
  quality: SyncQuality;
  calibration?: SyncCalibration;
};

/** `wallMs` is the kill's tick on the `world` clock. */
export type PovKill = ArtifactKill & { wallMs: number; traded?: boolean };

/** The sidecar's `demo` block: which demo belongs to the video, and how the two line up. */
export type DemoSnapshot = {
  snapshotVersion: 1;
  source: DemoSource;
  sourceMatchId: string;
  /** Wall-clock ms. */
  capturedAt: number;
  parserVersion: number;
  mapName: string;
  tickrate?: number;
  players: ArtifactPlayer[];
  povSteamId?: string;
  /** Who made the recording, when a render shows another player. Never stored. */
  recorderSteamId?: string;
  /** Missing when demo and video can't be tied together. */
  sync?: DemoSync;
  povKills: PovKill[];
  povDeaths: PovKill[];
  /** File name in the artifact folder. */
  artifactFile?: string;
  /** Only for Valve demos: the others' addresses expire. */
  demoUrl?: string;
  /** The user's own file. */
  localDemoPath?: string;
  origin?: DemoOrigin;
  extractId?: string;
  /** The demo can't be had any more. */
  demoGone?: boolean;
};

/** What the library list tells of a video's demo. */
export type DemoSummary = {
  source: DemoSource;
  hasSync: boolean;
  medianAbsMs?: number;
  grade?: SyncQuality['grade'];
  /** Changes whenever the artifact or its sync does. */
  artifactStamp?: string;
  demoGone?: boolean;
};

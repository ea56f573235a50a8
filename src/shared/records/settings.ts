import type { DemoJob } from './demo-job.ts';
import type { DemoSource } from './demo-snapshot.ts';
import type { VideoTreeNode } from './library.ts';

export type CompressionProbe = {
  ffmpegVersion: string;
  encoder: string;
  vendor: 'nvenc' | 'amf' | 'qsv' | 'cpu';
  codec: string;
  profile: string;
  /** Times real time. */
  speedX: number;
  /** Fast enough to compress without being asked. */
  autoEligible: boolean;
  probedAt: number;
};

/** What Valve's match history told about one match. */
export type ValveDemoRecord = {
  matchId: string;
  matchTimeMs: number;
  demoUrl?: string;
  reservationId?: string;
  map?: string;
  gameType?: number;
  kills?: number;
  deaths?: number;
  /** Own score, a dash, the other score. */
  score?: string;
  won?: boolean;
  bankedAt: number;
};

export type MatchHistorySettings = {
  steam64: string;
  /** Share code of the newest match seen. */
  knownCode: string;
  connectedAt: number;
  checkedAt?: number;
  /** Share codes still to look up, newest last. */
  pendingCodes: string[];
  /** An older sign-in that is still allowed on the account. */
  oldQrDevice?: string;
  badAuthCode?: boolean;
  needsNewCode?: boolean;
};

export type FaceitUser = {
  id: string;
  nickname: string;
  avatar?: string;
  /** FACEIT's own records by game; the level is read from them. */
  games?: unknown;
};

/** What is still to be built anew once a replay has been parsed again. */
export type ReplayRefreshIntent = { stage: 'bake' | 'analysis'; rebuildAnalysis: boolean };

/**
 * All settings, in one flat record that the window receives too: tokens, codes and keys belong in
 * the secret store. Every key may be missing; a comment tells what its readers then take. Times
 * are wall-clock ms.
 */
export type Settings = Partial<{
  // Start and window
  /** False. */
  startOnStartup: boolean;
  /** True. */
  minimizeToTray: boolean;
  trayHintShown: boolean;
  /** True: the app may open at a match that has just been saved. */
  openAfterSession: boolean;
  themePreset: string;
  themeMode: 'dark' | 'light';
  /** Chords that differ from the default, by action id. */
  keybinds: Record<string, string>;

  // First run and what's new
  onboardingComplete: boolean;
  onboardingCompletedAt: number;
  lastSeenVersion: string;
  whatsNewSince: string;
  whatsNewViewed: string;
  /** Ids of features. */
  whatsNewTried: string[];

  /** Names this install to the online services. */
  clientId: string;

  // Game and folders
  cs2Location: string;
  cs2FirstConnectedAt: number;
  /** Steam's recording folder. */
  recordingPath: string;
  /** The library folder. */
  outputPath: string;
  /** Follows the library. */
  dataDirectory: string;

  // Library
  videoTree: VideoTreeNode[];
  /** The highest number that a folder id ever had. */
  lastFolderNumber: number;
  /** Paths that cleaning up never touches. */
  protectedVideos: string[];
  /** Ids of folders, likewise. */
  protectedFolders: string[];
  /** Folder ids by demo source: new matches are filed there. */
  autoFileRules: Partial<Record<DemoSource, string>>;
  filingMemory: { bySource: Partial<Record<DemoSource, string>>; lastFolderId?: string };
  archiveBucketMigrated: boolean;
  /** By match id. */
  reviewedMatches: Record<string, unknown>;
  /** By clip path, like the next. */
  clipNames: Record<string, string>;
  clipYoutubeIds: Record<string, string>;

  // Storage
  /** Nothing is cleared for it until it is chosen. */
  storageLimitGB: number;
  prosCapGB: number;
  /** Kept in memory only, never written to the file. */
  keptDemosCapGB: number;
  /** True: old matches are shrunk to 2D and sound, and deleted only where that can't help. */
  convertTo2DWhenFull: boolean;
  /** Keep each demo once its replay is built. */
  keepRawDemos: boolean;
  compression: {
    auto?: boolean;
    /** Older matches are left alone. */
    autoCompressSince?: number;
  };
  compressionProbe: CompressionProbe;

  // Accounts
  steam64Id: string;
  /** The account is connected while this key exists. */
  leetify: { steam64Id?: string };
  faceitUser: FaceitUser;
  /** The account is connected while this key exists. */
  steamAuth: { accountName: string; connectedAt: number; deviceName: string };
  matchHistory: MatchHistorySettings;
  /** The channel is connected while this key exists. */
  youtube: { userName?: string };
  autoUploadToYouTube: boolean;

  // Demos and analysis
  /** Enabled. */
  demoPipeline: { enabled: boolean };
  demoJobs: DemoJob[];
  /** Newest first. */
  valveUrlBank: ValveDemoRecord[];
  /** By video path. */
  replayRefreshIntents: Record<string, ReplayRefreshIntent>;
  mapControlBakeWorkers: number;
  /** `openrouter`. */
  coachBackend: 'openrouter' | 'claude' | 'codex';
  /** Empty counts as missing, here and in the next. */
  coachModel: string;
  coachEffort: string;

  // Sharing
  coaching: {
    displayName?: string;
    prefillCode?: string;
    /** Keys of matches whose notes still wait to be sent. */
    pendingNotesSends?: string[];
    /** Video paths by transfer id. */
    localTransferPaths?: Record<string, string>;
  };
}>;

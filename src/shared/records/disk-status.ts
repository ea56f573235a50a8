export type StorageBreakdownGB = {
  recordings: number;
  matchData: number;
  clips: number;
  pros: number;
  maps3d: number;
  demos: number;
  inProgress: number;
  other: number;
};

export type DiskStatus = {
  /** The check itself failed; the figures are then not to be trusted. */
  error?: string;
  limitGB: number;
  totalSizeGB: number;
  freeSpaceGB: number;
  breakdownGB?: StorageBreakdownGB;
  /** Of the matches that cleaning up never touches. */
  protectedGB?: number;
  /** New matches can't be saved. */
  isRecordingBlocked: boolean;
  cleanupBlockedReason?: 'PROTECTED' | 'LOCKED' | 'DISK_FULL';
  lockedFileCount?: number;
  /** Error codes of the files that couldn't be deleted, such as `EBUSY`. */
  undeletableCodes?: string[];
  undeletableGB?: number;
  undeletablePaths?: string[];
  /** Wall-clock ms. */
  lastCleanupTime?: number;
  lastCleanupCount?: number;
  lastCleanupFreedGB?: number;
  /** The last cleanup shrank matches to 2D and sound instead of deleting them. */
  lastCleanupKeptAudio?: boolean;
};

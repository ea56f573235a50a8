/** Saving matches that were played while the app was closed. */
export type CatchupProgress = {
  /** Of this run. */
  total: number;
  done: number;
  /** The match being saved now. */
  mapName: string;
  /** Wall-clock ms. */
  startedAt: number;
  /** 0 to 1. */
  progress: number;
};

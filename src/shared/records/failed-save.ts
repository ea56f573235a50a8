/** A match that could not be saved. */
export type FailedSave = {
  id: string;
  /** Such as `de_mirage`; null when it isn't known. */
  mapName: string | null;
  /** End of the match, wall-clock ms. */
  matchEndedAt: number;
  /** A sentence for the player. */
  message: string;
  rawError: string;
};

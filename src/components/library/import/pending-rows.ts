export type PendingRows = {
  /** Paths of the matches to come, the newest first. */
  rows: readonly string[];
  /** Done, but not in the list yet. */
  lingering: readonly { path: string; library: string }[];
  /** The latest first. */
  landed: readonly string[];
};

export const noPendingRows: PendingRows = { rows: [], lingering: [], landed: [] };

export type ImportFacts = {
  pending: readonly string[];
  /** The match is in the list. */
  hasLanded(path: string): boolean;
  /** It won't come: taken back, or linked to a recording that was there. */
  isDropped(path: string): boolean;
  /** The library folder. */
  library: string;
};

/** A row stays until its match takes its place, so that nothing vanishes for a moment. */
export function keepPendingRows(before: PendingRows, facts: ImportFacts): PendingRows {
  const { pending, hasLanded, isDropped, library } = facts;
  // One that was deleted may be imported again.
  const landed = before.landed.filter(hasLanded);
  const lingering: PendingRows['lingering'][number][] = [];
  const rows = before.rows.filter((path) => {
    if (hasLanded(path)) {
      landed.unshift(path);
      return false;
    }
    if (pending.includes(path)) return true;
    if (isDropped(path)) return false;
    const known = before.lingering.find((row) => row.path === path);
    if (known && known.library !== library) return false;
    lingering.push(known ?? { path, library });
    return true;
  });
  for (const path of pending) {
    if (!rows.includes(path) && !landed.includes(path) && !hasLanded(path)) rows.unshift(path);
  }
  const isSame = (a: readonly unknown[], b: readonly unknown[]) =>
    a.length === b.length && a.every((one, i) => one === b[i]);
  const unchanged = isSame(rows, before.rows) && isSame(landed, before.landed) && isSame(lingering, before.lingering);
  return unchanged ? before : { rows, lingering, landed };
}

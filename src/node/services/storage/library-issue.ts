import type { SetupIssue } from '../../../shared/records/app-health.ts';

/** Where a path's drive begins, for drives that can be taken away: `D:\`, a network share, a mounted stick. */
export function driveRootOf(path: string): string | undefined {
  const roots = [
    /^[a-z]:[\\/]/i,
    /^\\\\[^\\]+\\[^\\]+/,
    /^\/Volumes\/[^/]+/,
    /^\/(?:run\/)?media\/[^/]+\/[^/]+/,
    /^\/mnt\/[^/]+/,
  ];
  return roots.map((root) => root.exec(path)?.[0]).find(Boolean);
}

type Trouble = {
  library: string;
  isDriveMissing: boolean;
  /** Where new matches are kept meanwhile; null where they can't be. */
  heldMatches: string | null;
};

/** What to tell the player while the library can't be used. */
export function libraryIssue({ library, isDriveMissing, heldMatches }: Trouble): SetupIssue {
  const drive = /^[a-z]:/i.exec(library)?.[0].toUpperCase();
  const issue = { kind: 'library', severity: heldMatches ? 'degraded' : 'blocked' } as const;
  const title = !isDriveMissing
    ? "Your library folder isn't available"
    : drive
      ? `Drive ${drive} isn't connected`
      : "Your library's drive isn't connected";
  if (heldMatches) {
    const detail = `Your library is ${library}, so new matches are kept in ${heldMatches} for now, and they move into your library once it's back. Reconnect the drive, or choose another library folder in Settings.`;
    return { ...issue, title, detail };
  }
  const detail =
    isDriveMissing && drive
      ? `Tolvanex saves your matches to ${library}, but drive ${drive} isn't connected. Reconnect it, or choose another library folder in Settings.`
      : `Tolvanex can't open or create ${library}, so new matches can't be saved. Choose another library folder in Settings.`;
  return { ...issue, title, detail };
}

/*
 * Finds the clip folder that overlaps a time window the most among the roots where Steam may
 * record. The search starts with the narrow list of roots and asks for those of all accounts only
 * if no clip overlaps. Each distinct root leaves a summary, whether or not it had a match, which
 * feeds the warning here and the later diagnosis of a missing recording. A root that proved right
 * is saved if it differs from the saved one.
 */
import type { AppLog } from '../../logging/app-log.ts';
import { isSamePath, pathKey } from '../../storage/files/compare-paths.ts';
import { listRecordingClips, type RecordingClip } from './recording-clips.ts';

/** A folder in which Steam may record, and why it is looked at. */
export type RecordingRoot = {
  root: string;
  source: 'player' | 'saved' | 'signed-in' | 'other-account';
  accountId: string | null;
};

/** The Steam account that the player of a match belongs to. */
export type PlayerAccount = {
  id: string;
  name: string;
  /** Its recording root. */
  path: string;
  recordingEnabled: boolean;
  recordMode: string | null;
  /**
   * Wall-clock ms, as it is compared with the end of the newest clip to judge whether
   * recordingEnabled is out of date.
   */
  configModifiedMs: number;
  overlayDisabled?: boolean;
  cs2RecordingDisabled?: boolean;
};

export type RootSummary = {
  root: string;
  source: RecordingRoot['source'];
  /** How many clip folders it has. */
  folders: number;
  newestFolder: string | null;
  /** Wall-clock ms. */
  newestEndMs: number | null;
};

/**
 * folder, root and source are set together or all null; in the latter case overlapMs is 0.
 */
export type LocatedRecording = {
  folder: RecordingClip | null;
  root: string | null;
  source: RecordingRoot['source'] | null;
  overlapMs: number;
  roots: RootSummary[];
};

/** The clip that shows most of the time from start to end. */
export async function pickCoveringClip(
  candidates: readonly RecordingRoot[],
  startMs: number,
  endMs: number,
  listClips: (root: string) => Promise<RecordingClip[]> = listRecordingClips,
): Promise<LocatedRecording> {
  const best: LocatedRecording = { folder: null, root: null, source: null, overlapMs: 0, roots: [] };
  const visited = new Set<string>();
  for (const { root, source } of candidates) {
    // The same folder can be listed for several reasons. The first candidate wins, so the order of
    // candidates decides which source is reported.
    if (visited.has(pathKey(root))) continue;
    visited.add(pathKey(root));
    const clips = await listClips(root);
    for (const folder of clips) {
      // Negative when clip and window don't meet. A clip covering 100 to 160 s and a window from
      // 130000 to 200000 ms give 160000 - 130000 = 30000.
      const overlapMs = Math.min(folder.coverEndS * 1000, endMs) - Math.max(folder.coverStartS * 1000, startMs);
      // Starting from 0, this takes only real overlaps, and on a tie the earlier clip stays.
      if (overlapMs > best.overlapMs) Object.assign(best, { folder, root, source, overlapMs });
    }
    // The newest clip of the root whether it overlaps or not: it shows when recording there broke
    // off.
    const newest = clips.toSorted((a, b) => b.coverEndS - a.coverEndS)[0];
    best.roots.push({
      root,
      source,
      folders: clips.length,
      newestFolder: newest?.name ?? null,
      newestEndMs: newest ? newest.coverEndS * 1000 : null,
    });
  }
  return best;
}

export type LocateNeeds = {
  recordingRoots(playerSteamId: string | null, options: { allAccounts: boolean }): Promise<RecordingRoot[]>;
  playerAccount(playerSteamId: string | null): Promise<PlayerAccount | null>;
  /** Where Steam records from now on. */
  saveRecordingRoot(root: string, reason: string): Promise<unknown>;
  savedRoot(): string | undefined;
  log: AppLog;
};

/** Looks where the player's account records, and only then everywhere. */
export async function locateRecording(
  { recordingRoots, playerAccount, saveRecordingRoot, savedRoot, log }: LocateNeeds,
  playerSteamId: string | null,
  startMs: number,
  endMs: number,
): Promise<{ located: LocatedRecording; playerAccount: PlayerAccount | null }> {
  const search = async (allAccounts: boolean) =>
    pickCoveringClip(await recordingRoots(playerSteamId, { allAccounts }), startMs, endMs);
  let located = await search(false);
  // Replaces the first result as a whole, so roots then describes the wider search.
  if (!located.folder) located = await search(true);
  const { folder, root, source, overlapMs, roots } = located;
  if (folder && root && source) {
    log.info(`Recording found: ${folder.dir} (${source}, ${Math.round(overlapMs / 1000)}s of the window)`);
    const saved = savedRoot();
    // Skips the save when the root is already the saved one, compared as paths and not as plain
    // text.
    if (!saved || !isSamePath(saved, root)) await saveRecordingRoot(root, source);
  } else {
    const iso = (ms: number) => new Date(ms).toISOString();
    const searched = roots.map(({ root: path, source: why, folders, newestFolder, newestEndMs }) => {
      const ended = newestEndMs === null ? '' : ` ended=${iso(newestEndMs)}`;
      return `${path} [${why}] folders=${folders} newest=${newestFolder ?? 'none'}${ended}`;
    });
    log.warn(`No Steam recording covers ${iso(startMs)} to ${iso(endMs)}; searched: ${searched.join('; ')}`);
  }
  // Looked up even when no clip was found, because the explanation of a missing recording needs
  // the account's settings.
  return { located, playerAccount: await playerAccount(playerSteamId) };
}

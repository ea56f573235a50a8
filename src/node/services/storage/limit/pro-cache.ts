/*
 * Deletes cached pro matches, the longest unused first, until the folder fits its cap. `readMatch`
 * turns each subfolder into at most one entry with size, last use and notes, and
 * `evictProsOverCap` sorts these and removes folders. Matches with notes or named in `keep` stay,
 * even if the cache then remains over its cap.
 */
import { readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import type { AppEvents } from '../../../app-events.ts';
import type { AppLog } from '../../logging/app-log.ts';
import { bytesPerGB, sizeOf, sizeText } from '../files/size-of.ts';
import { readJson } from '../files/update-json.ts';

type Needs = {
  /** One folder a match in it. */
  prosFolder: string;
  capGB: number;
  appEvents: AppEvents;
  log: AppLog;
};

type CachedMatch = { id: string; path: string; bytes: number; usedAt: number; hasNotes: boolean };

/** Keeps the downloaded pro matches under their limit: who wants one again downloads it again, but never their notes. */
export async function evictProsOverCap(
  { prosFolder, capGB, appEvents, log }: Needs,
  keep: readonly string[] = [],
): Promise<{ evicted: number; freedBytes: number }> {
  const names = await readdir(prosFolder).catch(() => []);
  // Folders without a match give an empty list, which `flat` drops, so they are neither counted
  // nor deleted.
  const matches = (await Promise.all(names.map((name) => readMatch(join(prosFolder, name))))).flat();
  const capBytes = capGB * bytesPerGB;
  let total = matches.reduce((sum, { bytes }) => sum + bytes, 0);
  let [evicted, freedBytes] = [0, 0];
  for (const { id, path, bytes, hasNotes } of matches.toSorted((a, b) => a.usedAt - b.usedAt)) {
    if (total <= capBytes) break;
    if (hasNotes || keep.includes(id)) continue;
    try {
      await rm(path, { recursive: true, maxRetries: 4 });
      // Reached when the folder is gone: a failed removal leaves the sums alone, and the loop goes
      // on to the next match.
      total -= bytes;
      freedBytes += bytes;
      evicted++;
    } catch (error) {
      log.warn(`[pros] could not evict ${id}:`, error);
    }
  }
  if (total > capBytes) {
    const noted = matches.filter(({ hasNotes }) => hasNotes).length;
    log.info(`[pros] cache remains over cap: ${noted} noted match(es) pinned against eviction`);
  }
  if (evicted > 0) {
    log.info(`[pros] evicted ${evicted} match(es) (${sizeText(freedBytes)}) to stay under ${sizeText(capBytes)}`);
    // Told once for the whole round, and not at all when nothing went.
    appEvents.emit('prosLibraryUpdated');
  }
  return { evicted, freedBytes };
}

/** Nothing for a folder without a match: one may be on its way into it. */
async function readMatch(path: string): Promise<CachedMatch[]> {
  for (const name of await readdir(path).catch(() => [])) {
    if (!name.endsWith('.json')) continue;
    // An unreadable file is skipped like one without `proMatch`, and the next JSON file gets its
    // turn.
    const sidecar = await readJson<Sidecar>(join(path, name)).catch(() => null);
    if (!sidecar?.proMatch) continue;
    const { matchId, lastOpenedAt, acquiredAt } = sidecar.proMatch;
    // Deleted notes remain in the sidecar with `deletedAt`, so counting entries alone would pin
    // the match.
    const hasNotes = sidecar.notes?.some((note) => !note.deletedAt) ?? false;
    // A match that was never opened goes by the time it was acquired.
    return [{ id: matchId, path, bytes: await sizeOf(path), usedAt: lastOpenedAt ?? acquiredAt, hasNotes }];
  }
  return [];
}

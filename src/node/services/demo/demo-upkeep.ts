/*
 * Brings stored matches with a demo up to date in two passes: old syncs are rebuilt or stamped
 * with the current version, then imported matches are turned to a known player. Each pass picks
 * candidates from the library listing and hands them to changeEach with a Change that says when a
 * sidecar is due and what becomes of it. The listing is read once for both, but sidecars are read
 * from disk each time, so the second pass sees what the first has written.
 */
import { basename } from 'node:path';
import { artifactPathOf, sidecarPathOf } from '../../../shared/media-paths.ts';
import type { ArtifactSummary } from '../../../shared/records/artifact.ts';
import type { LibraryVideo } from '../../../shared/records/library.ts';
import type { Sidecar } from '../../../shared/records/sidecar.ts';
import type { AppLog } from '../logging/app-log.ts';
import { readJson, updateJsonLocked } from '../storage/files/update-json.ts';
import { rebuildDemoOnly, resyncSnapshot } from './snapshot/demo-snapshots.ts';
import { scoreByDemo, scoreChange } from './stages/score-by-demo.ts';
import { syncVersion } from './sync/build-sync.ts';

type Needs = {
  matches(): Promise<readonly LibraryVideo[]>;
  readSummary(artifactPath: string): Promise<ArtifactSummary | null>;
  knownPlayers(): Promise<string[]>;
  /** Reads the demo again, now with the view of another player. */
  reparse(videoPath: string): Promise<unknown>;
  /** Resolves once no match is played: a whole library takes minutes. */
  atRest(): Promise<void>;
  log: AppLog;
};

type Change = {
  what: string;
  /** Told by the sidecar alone: reading an artifact takes its time. */
  isDue(sidecar: Sidecar): boolean;
  /**
   * Gets the sidecar as it is under the lock. Null leaves the file alone and doesn't count as a
   * change.
   */
  apply(sidecar: Sidecar, summary: ArtifactSummary | null): Sidecar | null;
};

/** Brings matches with a demo up to what this version knows, once a start. Answers whether anything changed. */
export async function tidyDemoMatches(needs: Needs): Promise<boolean> {
  const videos = (await needs.matches()).filter(({ demo }) => demo);
  const upgraded = await upgradeSyncs(videos, needs);
  const followed = await followOwn(videos, needs);
  return upgraded + followed > 0;
}

/** Changes the sidecars one by one, and answers whose. One that fails is left as it is. */
async function changeEach(
  videos: readonly LibraryVideo[],
  { readSummary, atRest, log }: Needs,
  { what, isDue, apply }: Change,
): Promise<string[]> {
  const changed: string[] = [];
  for (const { path } of videos) {
    try {
      const found = await readJson<Sidecar>(sidecarPathOf(path));
      // A cheap check first: matches that aren't due cost neither the wait nor the reading of an
      // artifact.
      if (!found || !isDue(found)) continue;
      await atRest();
      const summary = await readSummary(artifactPathOf(path));
      // The wait may last as long as a match, so the sidecar is read and checked again under the
      // lock. What was found before may be outdated by now.
      const written = await updateJsonLocked<Sidecar>(sidecarPathOf(path), (sidecar) =>
        sidecar && isDue(sidecar) ? apply(sidecar, summary) : null,
      );
      if (written) changed.push(path);
    } catch (error) {
      // Only this match is given up; the loop goes on with the next.
      log.warn(`${what} failed for ${basename(path)}:`, error);
    }
  }
  return changed;
}

async function upgradeSyncs(videos: readonly LibraryVideo[], needs: Needs): Promise<number> {
  // Written as a negated `>=` so that a missing version and NaN both count as old; a plain `<`
  // would be false for NaN.
  const isOld = (version: number | undefined) => !(version !== undefined && version >= syncVersion);
  const outdated = videos.filter(({ demo }) => {
    // The stamp ends with the sync's own, which begins with its version.
    const [, , , sync = ''] = demo?.artifactStamp?.split('|') ?? [];
    // parseInt reads the leading digits of the fourth part and gives NaN if there are none, which
    // counts as old. This only narrows the list; isDue decides by the sidecar itself.
    return demo?.hasSync && isOld(Number.parseInt(sync));
  });
  const changed = await changeEach(outdated, needs, {
    what: 'Demo sync migration',
    isDue: ({ demo }) => demo?.sync !== undefined && isOld(demo.sync.syncVersion),
    apply(sidecar, summary) {
      const { demo, events, videoCuts, matchContext, metadata } = sidecar;
      if (!demo?.sync) return null;
      const { quality, synthetic } = demo.sync;
      // A median and a 95th percentile of exactly zero mark a sync that wasn't measured. It is
      // kept and flagged, not rebuilt.
      const isSynthetic = synthetic || (quality.medianAbsMs === 0 && quality.p95AbsMs === 0);
      const stamped = { ...demo, sync: { ...demo.sync, syncVersion, ...(isSynthetic && { synthetic: true }) } };
      // Without a summary there is nothing to rebuild from. The new version is stamped all the
      // same, so the next start won't take this match up again.
      if (isSynthetic || !summary) return { ...sidecar, demo: stamped };
      const seen = { sidecarEvents: events, videoCuts, sidecarPovSteamId: matchContext?.povPlayerSteamId };
      const rebuilt = resyncSnapshot(demo, summary, seen);
      // A tie goes to the rebuilt sync: 0 against 0 replaces the old one, while an old sync with
      // 999 pairs stays if the new one finds fewer.
      const isBetter = rebuilt?.sync && rebuilt.sync.quality.pairedEvents >= quality.pairedEvents;
      const kept = { ...sidecar, demo: isBetter ? rebuilt : stamped };
      // Counted for the player of the snapshot that was kept, so this has to come after the choice
      // above.
      const score = metadata && scoreByDemo(metadata, summary, kept.demo.povSteamId);
      if (!score) return kept;
      const file = basename(demo.artifactFile ?? '', '.demo.json.gz');
      needs.log.info(`Demo score migration: ${file}: ${scoreChange(metadata, score)}`);
      return { ...kept, metadata: { ...metadata, ...score } };
    },
  });
  if (changed.length > 0) {
    needs.log.info(`Demo sync migration: upgraded ${changed.length} snapshot(s) to v${syncVersion}`);
  }
  return changed.length;
}

/** Imports made before the app knew its user get to show their eyes. */
async function followOwn(videos: readonly LibraryVideo[], needs: Needs): Promise<number> {
  const known = await needs.knownPlayers();
  // Takes the first match in the order of the demo's players, not in the order of the known
  // accounts.
  const ownIn = ({ demo }: Sidecar) => demo?.players.find(({ steamId }) => known.includes(steamId));
  // Matches that already show a known player drop out here, as do pro matches and recordings.
  const strange = videos.filter(
    ({ demoOnly, proMatch, povPlayerSteamId = '' }) => demoOnly && !proMatch && !known.includes(povPlayerSteamId),
  );
  const changed = await changeEach(strange, needs, {
    what: 'Import follow',
    isDue: (sidecar) => ownIn(sidecar) !== undefined,
    apply(sidecar, summary) {
      const own = ownIn(sidecar);
      // Unlike the sync upgrade, a missing summary leaves the sidecar untouched, so the match
      // stays due for a later start.
      if (!own || !summary) return null;
      const file = basename(sidecar.demo?.artifactFile ?? '', '.demo.json.gz');
      needs.log.info(`Import follow: ${file} now follows ${own.name} (${own.steamId})`);
      return rebuildDemoOnly(sidecar, summary, own.steamId);
    },
  });
  // Comes after the sidecars are written, since a new reading takes its player from there.
  for (const path of changed) await needs.reparse(path);
  return changed.length;
}

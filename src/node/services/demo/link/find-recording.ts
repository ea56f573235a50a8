/*
 * Narrows the library down to recordings that could show the demo's match, reads the sidecar of
 * each, has scoreLink judge it and leaves the choice to dominantLink. Null means that none fitted
 * or that none stood out among several.
 */
import { extname } from 'node:path';
import { artifactPathOf, sidecarPathOf } from '../../../../shared/media-paths.ts';
import type { ArtifactSummary } from '../../../../shared/records/artifact.ts';
import type { LibraryVideo } from '../../../../shared/records/library.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import type { ArtifactReader } from '../artifact/artifact-reader.ts';
import { readJson } from '../../storage/files/update-json.ts';
import { linkWindowMs } from '../tuning.ts';
import { dominantLink, type Link, scoreLink } from './score-link.ts';

type Needs = {
  recordings(): Promise<readonly LibraryVideo[]>;
  artifacts: Pick<ArtifactReader, 'query'>;
};

/**
 * Finds the recording that shows the match of a demo. One that has no replay yet comes first: of two recordings of one
 * match, each gets it in turn.
 */
export async function findRecording(
  summary: ArtifactSummary,
  matchEndMs: number | undefined,
  knownPlayers: readonly string[],
  { recordings, artifacts }: Needs,
): Promise<Link | null> {
  const mapName = summary.mapName.trim().toLowerCase();
  // These checks need only the library's own records, so sidecars are read just for the few that
  // pass. Without a known match end, time rules nothing out.
  const candidates = (await recordings()).filter(
    ({ path, metadata, demoOnly, proMatch }) =>
      extname(path) === '.mkv' &&
      !demoOnly &&
      !proMatch &&
      metadata.mapName.trim().toLowerCase() === mapName &&
      (matchEndMs === undefined || Math.abs(metadata.timestamp - matchEndMs) <= linkWindowMs),
  );
  const links: Link[] = [];
  for (const { path: videoPath } of candidates) {
    // A sidecar that cannot be read drops its recording from the search instead of failing the
    // whole of it.
    const sidecar = await readJson<Sidecar>(sidecarPathOf(videoPath)).catch(() => null);
    const link = sidecar && scoreLink({ videoPath, sidecar }, summary, matchEndMs, knownPlayers);
    if (!link) continue;
    // A snapshot may name a replay whose artifact yields no match info; such a recording counts as
    // open again and can get a new one.
    const isBroken = link.kind === 'already-linked' && !(await artifacts.query(artifactPathOf(videoPath), 'matchInfo'));
    links.push(isBroken ? { ...link, kind: 'link' } : link);
  }
  const open = links.filter(({ kind }) => kind === 'link');
  // Linked recordings compete only when no open one fits, even if they scored better.
  return dominantLink(open.length > 0 ? open : links);
}

import { readFileSync, statSync } from 'node:fs';
import { gunzipSync } from 'node:zlib';
import type { Artifact } from '../../../../shared/records/artifact.ts';
import { pathKey } from '../../storage/files/compare-paths.ts';
import { tableNames } from './slice-table.ts';
import { parseWithTables } from './table-json.ts';

export type LoadedArtifact = { artifact: Artifact; mtimeMs: number };

/** One takes some 50 MB. */
const keptArtifacts = 3;
/** Should a damaged file promise more, it is unpacked in pieces. */
const largestPiece = 1 << 28;
const recent = new Map<string, LoadedArtifact>();

/** Null when there is no such file. Throws when it is damaged. */
export function readArtifact(path: string): LoadedArtifact | null {
  const file = statSync(path, { throwIfNoEntry: false });
  if (!file) return null;
  const artifact = parseWithTables(unpack(readFileSync(path)), tableNames) as Artifact;
  return { artifact, mtimeMs: file.mtimeMs };
}

/** In one piece: the file's last bytes tell how long its text is. */
function unpack(file: Buffer): Buffer {
  const size = file.length > 4 ? file.readUInt32LE(file.length - 4) : 0;
  return gunzipSync(file, { chunkSize: Math.min(size, largestPiece) + 64 });
}

/** The same, but keeps the last few, as long as their files stay as they are. */
export function readArtifactCached(path: string): LoadedArtifact | null {
  const key = pathKey(path);
  const kept = recent.get(key);
  const isFresh = kept?.mtimeMs === statSync(path, { throwIfNoEntry: false })?.mtimeMs;
  recent.delete(key);
  const loaded = kept && isFresh ? kept : readArtifact(path);
  if (!loaded) return null;
  recent.set(key, loaded);
  const [oldest] = recent.keys();
  if (recent.size > keptArtifacts) recent.delete(oldest!);
  return loaded;
}

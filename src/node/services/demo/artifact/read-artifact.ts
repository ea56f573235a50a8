import { isAscii } from 'node:buffer';
import { readFileSync, statSync } from 'node:fs';
import { gunzipSync } from 'node:zlib';
import type { Artifact, Column } from '../../../../shared/records/artifact.ts';
import { fileKey } from '../../storage/files/file-lock.ts';
import { tableNames } from './slice-table.ts';

export type LoadedArtifact = { artifact: Artifact; mtimeMs: number };

/** One takes some 50 MB. */
const keptArtifacts = 3;
const recent = new Map<string, LoadedArtifact>();

/** Null when there is no such file. Throws when it is damaged. */
export function readArtifact(path: string): LoadedArtifact | null {
  const file = statSync(path, { throwIfNoEntry: false });
  if (!file) return null;
  const json = gunzipSync(readFileSync(path));
  const artifact = JSON.parse(json.toString(isAscii(json) ? 'latin1' : 'utf8')) as Artifact;
  for (const name of tableNames) {
    const table = artifact[name] as Record<string, Column> | undefined;
    for (const column in table) table[column] = packColumn(table[column]!);
  }
  return { artifact, mtimeMs: file.mtimeMs };
}

/** The same, but keeps the last few, as long as their files stay as they are. */
export function readArtifactCached(path: string): LoadedArtifact | null {
  const key = fileKey(path);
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

const wholeTypes = [Int8Array, Int16Array, Int32Array] as const;

/** The smallest array that holds every value exactly. */
function packColumn(values: Column): Column {
  let low = 0;
  let high = 0;
  let isWhole = true;
  for (let i = 0; i < values.length && isWhole; i++) {
    const value = values[i]!;
    isWhole = Number.isInteger(value);
    if (value < low) low = value;
    if (value > high) high = value;
  }
  const type = isWhole
    ? wholeTypes.find(({ BYTES_PER_ELEMENT: bytes }) => {
        const limit = 2 ** (8 * bytes - 1);
        return low >= -limit && high < limit;
      })
    : undefined;
  return (type ?? Float64Array).from(values);
}

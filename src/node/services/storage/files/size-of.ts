import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';

/** Bytes of a file, or of all files in a folder; what vanishes meanwhile counts for nothing. */
export async function sizeOf(path: string): Promise<number> {
  const entry = await stat(path).catch(() => null);
  if (!entry?.isDirectory()) return entry?.size ?? 0;
  let bytes = 0;
  for (const name of await readdir(path).catch(() => [])) bytes += await sizeOf(join(path, name));
  return bytes;
}

export const bytesPerGB = 1024 ** 3;

export const sizeText = (bytes: number) =>
  bytes >= bytesPerGB ? `${(bytes / bytesPerGB).toFixed(2)} GB` : `${Math.round(bytes / 1024 ** 2)} MB`;

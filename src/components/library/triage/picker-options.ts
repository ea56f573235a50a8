import type { FilingFolder } from './filing-rules.ts';

export type FilingOption = { folder: FilingFolder } | { newPath: string };

const plain = (path: string) =>
  path
    .split('/')
    .flatMap((name) => name.trim() || [])
    .join(' / ');

/**
 * What a typed path may mean, likeliest first: the folder of that very name, folders that begin like it, a new folder,
 * and folders that only have it somewhere.
 */
export function filingOptions(folders: readonly FilingFolder[], typed: string): FilingOption[] {
  const path = plain(typed);
  const wanted = path.toLowerCase();
  if (!wanted) return folders.map((folder) => ({ folder }));
  const rankOf = (folder: FilingFolder): number => {
    const full = folder.path.toLowerCase();
    if (full === wanted) return 0;
    if (full.startsWith(wanted) || full.includes(` / ${wanted}`)) return 1;
    return full.includes(wanted) ? 2 : 3;
  };
  const ranked = Map.groupBy(folders, rankOf);
  const found = (rank: number) => (ranked.get(rank) ?? []).map((folder) => ({ folder }));
  return [...found(0), ...found(1), ...(ranked.has(0) ? [] : [{ newPath: path }]), ...found(2)];
}

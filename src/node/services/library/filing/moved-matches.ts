import { basename } from 'node:path';
import type { TreeLists } from '../../../../shared/library/tree-edits.ts';

/** Where files that were known under one path are listed now. They keep their names. */
export function movedPaths(known: ReadonlySet<string>, listed: readonly string[]): ReadonlyMap<string, string> {
  const here = new Set(listed);
  const newcomers = new Map(listed.filter((path) => !known.has(path)).map((path) => [basename(path), path]));
  const moved = new Map<string, string>();
  for (const path of known) {
    const newPath = here.has(path) ? undefined : newcomers.get(basename(path));
    if (newPath && newcomers.delete(basename(path))) moved.set(path, newPath);
  }
  return moved;
}

/**
 * Gives matches that are listed under another path now, such as after a move of the whole library to a larger drive,
 * the folder, the name and the protection that they had.
 */
export function followMovedMatches(lists: TreeLists, listed: readonly string[]): TreeLists {
  const { videoTree, protectedVideos } = lists;
  const known = new Set([...videoTree.flatMap(({ data }) => ('path' in data ? data.path : [])), ...protectedVideos]);
  const moved = movedPaths(known, listed);
  if (moved.size === 0) return lists;
  return {
    ...lists,
    videoTree: videoTree.map((node) => {
      const path = node.droppable ? undefined : moved.get(node.data.path);
      if (!path || node.droppable) return node;
      return { ...node, id: moved.get(node.id) ?? node.id, data: { ...node.data, path } };
    }),
    protectedVideos: protectedVideos.map((path) => moved.get(path) ?? path),
  };
}

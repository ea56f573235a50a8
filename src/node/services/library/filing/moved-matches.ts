import { basename } from 'node:path';
import { isProtected, matchNode, setProtected, type TreeLists } from '../../../../shared/library/tree-edits.ts';
import type { LibraryVideo } from '../../../../shared/records/library.ts';

type Listed = Pick<LibraryVideo, 'path' | 'id'>;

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
 * Gives matches that are listed under another path now, such as after a move of the whole library to a larger drive or
 * when the user has renamed their files, the folder, the name and the protection that they had. `listed` must be whole:
 * a match that is only not listed yet would lose them to a copy.
 */
export function followMovedMatches(lists: TreeLists, listed: readonly Listed[]): TreeLists {
  const { moved, doubtful } = whereMatchesWent(knownIds(lists), listed);
  const maybeProtected = doubtful
    .filter(({ from }) => from.some((path) => isProtected(lists, path)))
    .flatMap(({ to }) => to);
  const followed = moved.size === 0 ? lists : move(lists, moved);
  const safe = maybeProtected.length === 0 ? followed : protect(followed, maybeProtected);
  return rememberIds(safe, listed);
}

const protect = (lists: TreeLists, videoPaths: readonly string[]) => setProtected(lists, { videoPaths, on: true });

/** Every match that something is stored about, with its id unless only its path is known. */
function knownIds({ videoTree, protectedVideos }: TreeLists): Map<string, string | undefined> {
  const known = new Map<string, string | undefined>(protectedVideos.map((path) => [path, undefined]));
  for (const { droppable, id, data } of videoTree) {
    if (!droppable) known.set(data.path, id === data.path ? undefined : id);
  }
  return known;
}

function whereMatchesWent(known: ReadonlyMap<string, string | undefined>, listed: readonly Listed[]) {
  const idsHere = new Map(listed.map(({ path, id }) => [path, id]));
  const isHome = (path: string) => {
    const [before, now] = [known.get(path), idsHere.get(path)];
    return known.has(path) && now !== undefined && (!before || !now || before === now);
  };
  const away = [...known.keys()].filter((path) => !isHome(path));
  const free = listed.filter(({ path }) => !isHome(path));
  const freeById = Map.groupBy(free, ({ id }) => id);

  const moved = new Map<string, string>();
  const doubtful: { from: string[]; to: string[] }[] = [];
  const unseen = new Set<string>();
  for (const [id, paths] of Map.groupBy(away, (path) => known.get(path))) {
    const found = (id && freeById.get(id)?.map(({ path }) => path)) || [];
    // Copies of a match share its id.
    const named = movedPaths(new Set(paths), found);
    for (const [path, newPath] of named) moved.set(path, newPath);
    const taken = new Set(named.values());
    const from = paths.filter((path) => !named.has(path));
    const to = found.filter((path) => !taken.has(path));
    if (from.length === 1 && to.length === 1) moved.set(from[0]!, to[0]!);
    else if (from.length > 0 && to.length > 0) doubtful.push({ from, to });
    else for (const path of from) unseen.add(path);
  }
  const taken = new Set([...moved.values(), ...doubtful.flatMap(({ to }) => to)]);
  const others = free.flatMap(({ path }) => (taken.has(path) ? [] : path));
  for (const [path, newPath] of movedPaths(unseen, others)) moved.set(path, newPath);
  makeWay(moved, known);
  return { moved, doubtful };
}

/** A missing match whose path another one has now is remembered under the path that this one has left. */
function makeWay(moved: Map<string, string>, known: ReadonlyMap<string, unknown>) {
  const sources = new Map(Array.from(moved, ([path, newPath]) => [newPath, path]));
  for (const newPath of sources.keys()) {
    if (!known.has(newPath) || moved.has(newPath)) continue;
    let left = newPath;
    for (let source = sources.get(left); source !== undefined; source = sources.get(left)) left = source;
    moved.set(newPath, left);
  }
}

const move = (lists: TreeLists, moved: ReadonlyMap<string, string>): TreeLists => ({
  ...lists,
  videoTree: lists.videoTree.map((node) => {
    const path = node.droppable ? undefined : moved.get(node.data.path);
    if (!path || node.droppable) return node;
    return { ...node, id: moved.get(node.id) ?? node.id, data: { ...node.data, path } };
  }),
  protectedVideos: lists.protectedVideos.map((path) => moved.get(path) ?? path),
});

/**
 * Notes the ids of matches that are known by their path alone, and of copies of known ones: should the user rename
 * them, nothing else would tell which is which.
 */
function rememberIds(lists: TreeLists, listed: readonly Listed[]): TreeLists {
  const idsHere = new Map(listed.map(({ path, id }) => [path, id]));
  const known = knownIds(lists);
  const ids = new Set(Array.from(known, ([path, id]) => id ?? idsHere.get(path)));
  const filed = new Set(lists.videoTree.flatMap(({ droppable, data }) => (droppable ? [] : data.path)));
  const nameless = lists.videoTree.some(({ droppable, id, data }) => !droppable && id === data.path && idsHere.get(id));
  const added = listed.filter(({ path, id }) => id && ids.has(id) && !filed.has(path));
  if (!nameless && added.length === 0) return lists;
  const videoTree = lists.videoTree.map((node) =>
    !node.droppable && node.id === node.data.path ? { ...node, id: idsHere.get(node.id) || node.id } : node,
  );
  // Without a text of their own they go on being shown under their map.
  return { ...lists, videoTree: [...videoTree, ...added.map(({ path, id }) => matchNode(path, id, '', ''))] };
}

import type { VideoTreeFolder, VideoTreeMatch, VideoTreeNode } from '../records/library.ts';
import type { Settings } from '../records/settings.ts';
import { foldersAbove, isFolder, orderByParent, type TreeNode } from './tree-order.ts';

/** What the user has decided about matches and folders. The main process keeps it; both processes change it. */
export type TreeLists = Required<
  Pick<
    Settings,
    'videoTree' | 'protectedVideos' | 'protectedFolders' | 'autoFileRules' | 'filingMemory' | 'lastFolderNumber'
  >
>;

/** A node as a screen shows it. A match that was never filed has no node of its own yet: `path` and `text` make one. */
export type ShownNode = { id: string; text: string; path?: string };

export type Placement = {
  /** Folder id; empty for the top. */
  parent: string;
  /** The ids that come to lie there. */
  moved: readonly string[];
  /**
   * What the folder shows afterwards, in order; only the moved ones to put them last. What isn't in it, such as a
   * match whose file is missing just now, stays after the sibling it followed.
   */
  order: readonly ShownNode[];
};

/** How `parent` looks in a tree of shown nodes, for the main process to store. */
export function placementOf(
  shown: readonly (ShownNode & TreeNode)[],
  parent: string,
  moved: readonly string[],
): Placement {
  const order = shown.filter((node) => node.parent === parent);
  return { parent, moved, order: order.map(({ id, text, data: { path } }) => ({ id, text, path })) };
}

export const matchNode = (path: string, id: string, parent: string, text: string): VideoTreeMatch => ({
  id,
  parent,
  text,
  droppable: false,
  data: { path },
});

export const folderNode = (id: string, parent: string, text: string): VideoTreeFolder => ({
  id,
  parent,
  text,
  droppable: true,
  data: { type: 'folder' },
});

/** Matches go by their path: the id in their file may have changed since they were filed. */
const keyOf = (node: VideoTreeNode) => (node.droppable ? `folder ${node.id}` : `match ${node.data.path}`);
const keyOfShown = ({ id, path }: ShownNode) => (path === undefined ? `folder ${id}` : `match ${path}`);

export function placeNodes(tree: readonly VideoTreeNode[], { parent, moved, order }: Placement): VideoTreeNode[] {
  const target = tree.find((node) => node.droppable && node.id === parent);
  if (parent !== '' && !target) return [...tree];
  const within = new Set(target ? [target.id, ...foldersAbove(tree, target).map(({ id }) => id)] : []);
  const stored = new Map(tree.map((node) => [keyOf(node), node]));
  const movedIds = new Set(moved);

  const placed = new Map<string, VideoTreeNode>();
  for (const shown of order) {
    const key = keyOfShown(shown);
    const { id, text, path } = shown;
    const isMoved = movedIds.has(id);
    const node = stored.get(key) ?? (path === undefined ? undefined : matchNode(path, id, parent, text));
    // The other process may have deleted or moved it since.
    if (!node || (!isMoved && node.parent !== parent) || (node.droppable && within.has(node.id))) continue;
    placed.set(key, { ...node, parent });
  }

  const siblings = [...placed.values()];
  const before = tree.filter((node) => node.parent === parent);
  for (const [i, node] of before.entries()) {
    if (placed.has(keyOf(node))) continue;
    const previous = before[i - 1];
    const place = previous ? siblings.findIndex((sibling) => keyOf(sibling) === keyOf(previous)) : -1;
    siblings.splice(place + 1, 0, node);
  }
  const others = tree.filter((node) => node.parent !== parent && !placed.has(keyOf(node)));
  return orderByParent([...others, ...siblings]);
}

/** A folder that was deleted meanwhile would hide what is put into it. */
export const folderOrTop = (tree: readonly VideoTreeNode[], id: string) =>
  tree.some((node) => node.droppable && node.id === id) ? id : '';

export type FolderPath = {
  /** Where the path begins: a folder id, or empty for the top. */
  parent: string;
  /** Names with `/` between them. */
  path: string;
  /** New folders go after their siblings, else before them. */
  atEnd?: boolean;
};

export type FoundFolder = { folderId: string; createdCount: number; /** The folders on the way. */ openIds: string[] };

/** Finds or makes a chain of folders; nothing when the path has no name in it. */
function ensureFolderPath<Node extends VideoTreeNode>(
  nodes: readonly Node[],
  { parent, path, atEnd = false }: FolderPath,
  makeId: () => string,
): (FoundFolder & { tree: (Node | VideoTreeFolder)[] }) | null {
  const names = path.split('/').flatMap((name) => name.trim() || []);
  if (names.length === 0) return null;
  const tree: (Node | VideoTreeFolder)[] = [...nodes];
  const openIds: string[] = [];
  let createdCount = 0;
  let folderId = folderOrTop(nodes, parent);
  for (const name of names) {
    if (folderId !== '') openIds.push(folderId);
    const isWanted = (node: VideoTreeNode) =>
      isFolder(node) && node.parent === folderId && node.text.toLowerCase() === name.toLowerCase();
    let folder = tree.find(isWanted);
    if (!folder) {
      folder = folderNode(makeId(), folderId, name);
      if (atEnd) tree.push(folder);
      else tree.unshift(folder);
      createdCount++;
    }
    folderId = folder.id;
  }
  return { tree: orderByParent(tree), folderId, createdCount, openIds };
}

/** Ids are never used twice: rules, protection and open windows may still refer to a deleted folder. */
function nextFolderNumber({ videoTree, protectedFolders, autoFileRules, filingMemory, lastFolderNumber }: TreeLists) {
  const ids = [
    ...videoTree.map(({ id }) => id),
    ...protectedFolders,
    ...Object.values(autoFileRules),
    ...Object.values(filingMemory.bySource),
    filingMemory.lastFolderId ?? '',
  ];
  const numbers = ids.map((id) => Number(/^folder-(\d{1,15})$/.exec(id)?.[1] ?? 0));
  return Math.max(lastFolderNumber, ...numbers) + 1;
}

export function addFolderPath(lists: TreeLists, wanted: FolderPath): { lists: TreeLists; found: FoundFolder | null } {
  let next = nextFolderNumber(lists);
  const made = ensureFolderPath(lists.videoTree, wanted, () => `folder-${next++}`);
  if (!made) return { lists, found: null };
  const { tree, ...found } = made;
  if (found.createdCount === 0) return { lists, found };
  return { lists: { ...lists, videoTree: tree, lastFolderNumber: next - 1 }, found };
}

/** A new folder before its siblings, whatever they are called. */
export function addFolder(lists: TreeLists, { parent, text }: { parent: string; text: string }) {
  const lastFolderNumber = nextFolderNumber(lists);
  const folderId = `folder-${lastFolderNumber}`;
  const folder = folderNode(folderId, folderOrTop(lists.videoTree, parent), text);
  const videoTree = orderByParent([folder, ...lists.videoTree]);
  return { lists: { ...lists, videoTree, lastFolderNumber }, folderId };
}

/** What lies in the folder moves up into its place, and keeps the protection that the folder gave it. */
export function removeFolder(lists: TreeLists, folderId: string): TreeLists {
  const folder = lists.videoTree.find((node) => node.droppable && node.id === folderId);
  if (!folder) return lists;
  const contents = lists.videoTree.filter(({ parent }) => parent === folderId);
  const videoTree = lists.videoTree
    .filter((node) => node !== folder)
    .map((node) => (node.parent === folderId ? { ...node, parent: folder.parent } : node));
  const without = <Rules extends Record<string, string>>(rules: Rules) =>
    Object.fromEntries(Object.entries(rules).filter(([, id]) => id !== folderId)) as Rules;
  const { bySource, lastFolderId } = lists.filingMemory;
  const next = {
    ...lists,
    videoTree: orderByParent(videoTree),
    autoFileRules: without(lists.autoFileRules),
    filingMemory: {
      bySource: without(bySource),
      ...(lastFolderId === undefined || lastFolderId === folderId ? {} : { lastFolderId }),
    },
  };
  if (!lists.protectedFolders.includes(folderId)) return next;
  const videoPaths = contents.flatMap((node) => (node.droppable ? [] : node.data.path));
  const folderIds = contents.flatMap((node) => (node.droppable ? node.id : []));
  const passedOn = setProtected(next, { videoPaths, folderIds, on: true });
  return setProtected(passedOn, { folderIds: [folderId], on: false });
}

export type Protection = { videoPaths?: readonly string[]; folderIds?: readonly string[]; on: boolean };

export function setProtected(lists: TreeLists, { videoPaths = [], folderIds = [], on }: Protection): TreeLists {
  const change = (list: string[], items: readonly string[]) => {
    if (items.length === 0) return list;
    const others = list.filter((item) => !items.includes(item));
    return on ? [...others, ...items] : others;
  };
  return {
    ...lists,
    protectedVideos: change(lists.protectedVideos, videoPaths),
    protectedFolders: change(lists.protectedFolders, folderIds),
  };
}

type ProtectionLists = Pick<TreeLists, 'videoTree' | 'protectedVideos' | 'protectedFolders'>;

/** Whether cleaning up must leave a match alone: for its own sake, or for that of a folder around it. */
export function isProtected({ videoTree, protectedVideos, protectedFolders }: ProtectionLists, path: string) {
  if (protectedVideos.includes(path)) return true;
  if (protectedFolders.length === 0) return false;
  const node = videoTree.find(({ data }) => 'path' in data && data.path === path);
  return node !== undefined && foldersAbove(videoTree, node).some(({ id }) => protectedFolders.includes(id));
}

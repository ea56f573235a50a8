import { orderByParent } from '../../../shared/library/tree-order.ts';
import type { LibraryVideo, VideoTreeFolder, VideoTreeMatch, VideoTreeNode } from '../../../shared/records/library.ts';
import { isNewMatch, matchId, shownName } from '../match-facts.ts';

/** The pile of new matches. It lives only on the screen, never among the stored folders. */
export const pileId = '__new__';

/** Stands for a filed match until the library's list is there. */
export type StandByVideo = Pick<LibraryVideo, 'id' | 'path' | 'name' | 'youtubeVideoId' | 'size' | 'created'> & {
  type: 'video';
};

type Placed = { id: string; parent: string; text: string };
export type FolderNode = Placed & { droppable: true; data: { type: 'folder' } };
export type MatchNode = Placed & { droppable: false; data: LibraryVideo };
export type StandByNode = Placed & { droppable: false; data: StandByVideo };
export type LibraryTreeNode = FolderNode | MatchNode | StandByNode;

/** An import under way, which is to become a match. */
export type PendingNode = Placed & { droppable: false; data: { type: 'pending'; path: string } };
export type ListNode = LibraryTreeNode | PendingNode;

export const isMatch = (node: ListNode): node is MatchNode => !('type' in node.data);
export const isNewNode = (node: ListNode): node is MatchNode => isMatch(node) && isNewMatch(node.data);

const standBy = ({ id, parent, text, data }: VideoTreeMatch): StandByNode => {
  const { path, youtubeVideoId } = data;
  return {
    id,
    parent,
    text,
    droppable: false,
    data: { type: 'video', id, path, name: text, youtubeVideoId, size: 0, created: 0 },
  };
};

/**
 * The stored folders with the matches that the library has now. Filed matches whose file is missing are left out, and
 * matches that were never filed lie at the top.
 */
export function buildLibraryTree(
  stored: readonly VideoTreeNode[],
  videos: readonly LibraryVideo[] | null,
): LibraryTreeNode[] {
  const folders = stored.filter((node): node is VideoTreeFolder => node.droppable);
  const filed = new Map(stored.flatMap((node) => (node.droppable ? [] : [[node.data.path, node] as const])));
  if (!videos) return orderByParent<LibraryTreeNode>([...folders, ...Array.from(filed.values(), standBy)]);

  // Copies of a match share its id, and each needs a row.
  const taken = new Set(folders.map(({ id }) => id));
  const idOf = (video: LibraryVideo) => {
    const id = taken.has(matchId(video)) ? video.path : matchId(video);
    taken.add(id);
    return id;
  };
  const unfiledNodes: MatchNode[] = [];
  const filedNodes = new Map<string, MatchNode>();
  for (const video of videos) {
    const place = filed.get(video.path);
    const text = shownName(video, place?.text);
    const node: MatchNode = { id: idOf(video), parent: place?.parent ?? '', text, droppable: false, data: video };
    if (place) filedNodes.set(video.path, node);
    else unfiledNodes.push(node);
  }
  const inStoredOrder = Array.from(filed.keys(), (path) => filedNodes.get(path) ?? []).flat();
  return orderByParent<LibraryTreeNode>([...folders, ...unfiledNodes, ...inStoredOrder]);
}

/*
 * Works out what belongs to one coaching link: the matches that carry the link or the transfer,
 * the link's own folder, and the folders above them, which are also the ones to open.
 */
import { coachingLinkFolderId } from '../../../shared/library/coaching-folders.ts';
import { foldersAbove } from '../../../shared/library/tree-order.ts';
import { isMatch, type LibraryTreeNode } from './display-tree.ts';

/** What stays usable while the list is tied to one coach and student. */
export type CoachingLinkScope = {
  enabledVideoPaths: ReadonlySet<string>;
  enabledFolderIds: ReadonlySet<string>;
  autoOpenFolderIds: readonly string[];
};

export function coachingLinkScope(
  nodes: readonly LibraryTreeNode[],
  linkId: string,
  transferId?: string,
): CoachingLinkScope {
  const matches = nodes.filter(isMatch).filter(({ data: { coaching, coachStudent } }) => {
    // A match with another coaching role is dropped here even if its linkId fits, unless it has a
    // coachStudent.
    if (coaching?.role !== 'coach' && !coachStudent) return false;
    if (coaching?.linkId === linkId || coachStudent?.linkId === linkId) return true;
    // Without the check for undefined, a match that has no transfer would equal a missing
    // transferId and be let in.
    return transferId !== undefined && coaching?.transferId === transferId;
  });
  const linkFolder = nodes.filter((node) => node.droppable && node.id === coachingLinkFolderId(linkId));
  const above = [...linkFolder, ...matches].flatMap((node) => foldersAbove(nodes, node));
  const enabledFolderIds = new Set([...linkFolder, ...above].map(({ id }) => id));
  return {
    enabledVideoPaths: new Set(matches.map(({ data }) => data.path)),
    enabledFolderIds,
    autoOpenFolderIds: [...enabledFolderIds],
  };
}

import { folderNode, type TreeLists } from './tree-edits.ts';

const coachingId = 'folder-coaching';

/** The folder of what a coach and one student send each other. */
export const coachingLinkFolderId = (linkId: string) => `folder-coaching-link-${linkId}`;

export type CoachingLink = { linkId: string; studentName: string };

export const studentFolderName = ({ studentName }: CoachingLink) => studentName.trim() || 'Student';

/** Makes the student's folder under "Coaching", or gives it the student's new name. */
export function ensureCoachingFolder(lists: TreeLists, link: CoachingLink): TreeLists {
  const folderId = coachingLinkFolderId(link.linkId);
  const text = studentFolderName(link);
  const { videoTree } = lists;
  const folder = videoTree.find((node) => node.droppable && node.id === folderId);
  if (folder?.text === text) return lists;
  if (folder) return { ...lists, videoTree: videoTree.map((node) => (node === folder ? { ...node, text } : node)) };
  const isRoot = (node: (typeof videoTree)[number]) => node.droppable && node.parent === '' && node.text === 'Coaching';
  const root = videoTree.find(({ id }) => id === coachingId) ?? videoTree.find(isRoot);
  const rootNode = root ? [] : [folderNode(coachingId, '', 'Coaching')];
  return { ...lists, videoTree: [...videoTree, ...rootNode, folderNode(folderId, root?.id ?? coachingId, text)] };
}

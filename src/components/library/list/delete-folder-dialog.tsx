/*
 * Asks before a folder is deleted. The dialog is open as long as rowSession holds a deleting
 * entry, which brings all the words it needs; closing clears that entry, and confirming hands the
 * folder's id and name to deleteFolder.
 */
import { useStore } from 'zustand';
import { ConfirmDialog } from '../../kit/dialog.tsx';
import { matchCount } from '../triage/match-words.ts';
import { rowSession } from './row-session.ts';
import { deleteFolder } from './tree-actions.ts';

export function DeleteFolderDialog() {
  const deleting = useStore(rowSession, (session) => session.deleting);
  if (!deleting) return null;
  const { id, name, matches, into } = deleting;
  return (
    <ConfirmDialog
      open
      title="Delete this folder?"
      confirm="Delete folder"
      onClose={() => rowSession.setState({ deleting: undefined })}
      onConfirm={() => void deleteFolder(id, name)}
    >
      {`No match is deleted: the ${matchCount(matches)} in ${name} ${matches === 1 ? 'moves' : 'move'} ${into ? `up to ${into}` : 'out of it'}.`}
    </ConfirmDialog>
  );
}

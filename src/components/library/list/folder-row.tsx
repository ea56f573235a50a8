/*
 * Draws the inside of a folder's row: its name, the sources whose new matches are filed into it, a
 * mark if it is protected, and the count that the caller hands in. What isn't in the node is
 * looked up by the folder's id in the settings and in rowSession.
 */
import { useStore } from 'zustand';
import { cx } from '../../kit/class-names.ts';
import { Count } from '../../kit/marks.tsx';
import { tipAttribute } from '../../kit/tip.ts';
import { useSetting } from '../../settings/settings.ts';
import type { FolderNode } from '../tree/display-tree.ts';
import { sourceNames, sourcesAutoFiledTo } from '../triage/filing-rules.ts';
import { ProtectedMark } from './protected-mark.tsx';
import { RowName } from './row-name.tsx';
import { rowSession } from './row-session.ts';
import { renameFolder } from './tree-actions.ts';

export function FolderRow({ node: { id, text }, count }: { node: FolderNode; count: number }) {
  const autoFileRules = useSetting('autoFileRules');
  // Undefined while the setting holds no list, which draws no mark, just as false does.
  const isProtected = useSetting('protectedFolders')?.includes(id);
  const isFresh = useStore(rowSession, ({ created }) => created === id);
  // Two sources A and B read "A, B" on the row and "New A and B matches go here" in its tip.
  const sources = sourcesAutoFiledTo({ autoFileRules }, id).map((source) => sourceNames[source]);
  return (
    <>
      <span className="flex min-w-0 flex-1 items-baseline gap-1.5">
        <RowName
          id={id}
          text={text}
          onRename={(name) => void renameFolder(id, name)}
          className={cx('flex-initial!', isFresh && 'font-medium')}
        />
        {sources.length > 0 && (
          <span
            className="shrink-0 text-micro text-muted-foreground"
            {...tipAttribute(`New ${sources.join(' and ')} matches go here`)}
          >
            {sources.join(', ')}
          </span>
        )}
      </span>
      {isProtected && <ProtectedMark />}
      <Count>{count}</Count>
    </>
  );
}

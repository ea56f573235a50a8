/*
 * Shows a row's name, or a text field while rowSession.renaming holds that row's id. Enter, Escape
 * and losing focus meet in finish, which reports a changed name at most once and then clears
 * renaming, which brings the plain name back.
 */
import { useRef, useState } from 'react';
import { useStore } from 'zustand';
import { cx } from '../../kit/class-names.ts';
import { rowSession } from './row-session.ts';

type RowNameProps = { id: string; text: string; onRename(text: string): void; className?: string };

/** A row's name, or the field where it is being changed. */
export function RowName({ id, text, onRename, className }: RowNameProps) {
  // The selector gives a boolean, so a rename redraws only the rows for which the answer changes.
  const isRenaming = useStore(rowSession, ({ renaming }) => renaming === id);
  if (isRenaming) return <NameField text={text} onRename={onRename} />;
  return <span className={cx('min-w-0 flex-1 truncate', className)}>{text}</span>;
}

/** Enter and leaving the field keep the new name, Escape the old one. */
function NameField({ text, onRename }: Pick<RowNameProps, 'text' | 'onRename'>) {
  const [typed, setTyped] = useState(text);
  const isDone = useRef(false);
  const finish = (keeps: boolean) => {
    // Moving the focus after a key also fires onBlur. Without this guard Escape would be followed
    // by finish(true), which would save the very text it was meant to drop.
    if (isDone.current) return;
    isDone.current = true;
    const name = typed.trim();
    // A blank or unchanged name is not reported: "Mirage " typed over "Mirage" trims to the same
    // text.
    if (keeps && name && name !== text) onRename(name);
    rowSession.setState({ renaming: undefined });
  };
  return (
    <input
      aria-label="Name"
      autoFocus
      maxLength={200}
      spellCheck={false}
      value={typed}
      onFocus={(event) => event.target.select()}
      onChange={(event) => setTyped(event.target.value)}
      onBlur={() => finish(true)}
      onKeyDown={(event) => {
        // Keeps typed letters and arrows from the tree's own key handling.
        event.stopPropagation();
        if (event.key !== 'Enter' && event.key !== 'Escape') return;
        event.preventDefault();
        finish(event.key === 'Enter');
        // Gives the focus back to the tree, which takes its verbs only while it has the focus
        // itself.
        event.currentTarget.closest<HTMLElement>('[role=tree]')?.focus();
      }}
      className="h-5 min-w-0 flex-1 rounded-[3px] bg-field px-1 outline outline-ring select-text"
    />
  );
}

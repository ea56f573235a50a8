import { SidebarSimpleIcon } from '@phosphor-icons/react';
import { useLocation } from 'react-router';
import { createStore } from 'zustand/vanilla';
import { pageAt } from '../../app/pages.ts';
import { remembered } from '../../app/window-memory.ts';
import { useChord } from '../../keys/keybinds-store.ts';
import { IconButton } from '../../kit/button.tsx';
import { useOpenMatch } from '../open-match.ts';

/** Whether the match list stays beside an open match, or slides away from it. */
export const listPin = remembered('tolvanex.match-list-pin.v1', { isPinned: false });

/** Whether it has slid away: what it has to say then stands over the match. */
export const listPlace = createStore(() => ({ isHidden: false }));

export const togglePin = () => listPin.set({ isPinned: !listPin.get().isPinned });

/** Home and the page without a match, or with one that is gone, keep the list in any case. */
export function useIsOverMatch() {
  const { id, match } = useOpenMatch();
  return pageAt(useLocation()) === 'review' && id !== undefined && match !== null;
}

export function ListPinButton() {
  const isOverMatch = useIsOverMatch();
  const { isPinned } = listPin.use();
  const chord = useChord('view.toggleSidebar');
  const label = isPinned ? 'Hide the match list' : 'Keep the match list open';
  const reason = isPinned
    ? 'Move to the left edge to bring it back'
    : 'It stays beside the match instead of sliding away';
  if (!isOverMatch) return <span className="w-1" />;
  return (
    <IconButton
      icon={SidebarSimpleIcon}
      size="small"
      label={label}
      tip={{ label, chord, reason }}
      aria-pressed={isPinned}
      onClick={togglePin}
    />
  );
}

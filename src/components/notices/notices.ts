import { useSyncExternalStore } from 'react';
import { NoticeStore } from './notice-store.ts';

/**
 * The window's one notice store:
 *
 *     notices.success('Clip saved', { icon: 'clip', action: { type: 'reveal', label: 'Show in folder', path } });
 */
export const notices = new NoticeStore();

export const useNotices = () => useSyncExternalStore(notices.subscribe, notices.list);

/** Notices wait for a player who is in the game. */
export function holdNoticesWhileHidden() {
  let release = () => {};
  const follow = () => {
    release();
    if (document.hidden) release = notices.hold();
  };
  follow();
  document.addEventListener('visibilitychange', follow);
}

/*
 * Lays out the window and connects what moves it from outside the page: the help shortcut and a
 * clicked notification both end in the router's `navigate`. The bar and the rail stay in place
 * while `PageArea` fills the rest.
 */
import { useEffect, useRef } from 'react';
import { useNavigate } from 'react-router';
import { useShortcut } from '../keys/use-shortcut.ts';
import { notifiedAddress } from './addresses.ts';
import { NavRail } from './nav-rail.tsx';
import { PageArea } from './page-area.tsx';
import { windowBridge } from './rpc/connection.ts';
import { TopBar } from './top-bar/top-bar.tsx';

/** The window: bar, rail and page. */
export function AppFrame() {
  const navigate = useNavigate();
  // Lets the skip button move the focus past bar and rail; `tabIndex={-1}` makes the element
  // focusable from code without a tab stop.
  const main = useRef<HTMLElement>(null);
  useShortcut('general.help', () => void navigate('/settings/shortcuts'));
  // React calls what the bridge returns as the cleanup, before the effect runs again.
  useEffect(
    () => windowBridge.onOpenMatchFromNotification((...match) => void navigate(notifiedAddress(...match))),
    [navigate],
  );
  return (
    <div className="grid h-screen grid-cols-[56px_minmax(0,1fr)] grid-rows-[40px_minmax(0,1fr)] overflow-clip">
      <button
        type="button"
        onClick={() => main.current?.focus()}
        className="fixed top-2 left-2 z-50 h-6 rounded-sm bg-popover px-2 font-medium shadow-pop not-focus:sr-only"
      >
        Skip to the page
      </button>
      <TopBar />
      <NavRail />
      <main ref={main} tabIndex={-1} className="flex min-w-0 outline-none max-xl:overflow-x-auto">
        <PageArea />
      </main>
    </div>
  );
}

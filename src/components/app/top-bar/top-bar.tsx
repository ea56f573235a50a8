import { NoticeBar } from '../../notices/notice-bar.tsx';
import { Brand } from './brand.tsx';
import { GameStatus } from './game-status.tsx';
import { HelpButton } from './help-button.tsx';

/** Where the system draws the window's buttons over the page, the bar ends before them. */
const clearOfWindowButtons = { paddingRight: 'calc(100vw - env(titlebar-area-width, 100vw))' };

/** Drags the window, its buttons aside. */
export const TopBar = () => (
  <header
    style={clearOfWindowButtons}
    className="col-span-2 grid grid-cols-[1fr_auto_1fr] items-center border-b border-border [-webkit-app-region:drag] [&_button]:[-webkit-app-region:no-drag]"
  >
    <div className="flex min-w-0 items-center gap-1">
      <Brand />
      <GameStatus />
    </div>
    <NoticeBar />
    <div className="flex items-center justify-end gap-1 pr-2">
      <HelpButton />
    </div>
  </header>
);

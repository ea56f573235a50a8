import { useState } from 'react';
import { Button } from '../../kit/button.tsx';
import { AfterPaint } from '../after-paint.tsx';
import { screen } from '../screen.tsx';
import { Brand } from './brand.tsx';
import { HelpButton } from './help-button.tsx';
import { StatusWords } from './status-words.tsx';
import { useLiveStatus } from './use-live-status.ts';

const GameStatus = screen(async () => (await import('./game-status.tsx')).GameStatus);
const NoticeBar = screen(async () => (await import('../../notices/notice-bar.tsx')).NoticeBar);

/** Until the code of its popover has come, the button remembers that it was pressed. */
function StatusButton() {
  const [wasPressed, setWasPressed] = useState(false);
  const { tone, label } = useLiveStatus();
  const before = (
    <Button look="quiet" size="small" onClick={() => setWasPressed(true)}>
      <StatusWords tone={tone} label={label} />
    </Button>
  );
  return (
    <AfterPaint before={before}>
      <GameStatus openAtFirst={wasPressed} />
    </AfterPaint>
  );
}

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
      <StatusButton />
    </div>
    <div className="min-w-0">
      <AfterPaint>
        <NoticeBar />
      </AfterPaint>
    </div>
    <div className="flex items-center justify-end gap-1 pr-2">
      <HelpButton />
    </div>
  </header>
);

/*
 * Draws a single notice and wires its two buttons: one passes the action to runNoticeAction, the
 * other removes the notice from the store by key. The tone decides what else appears, as finished
 * notices show their time and running work can't be dismissed. The action button is drawn only if
 * canRun accepts the action. The raw error goes to the tip of the title, apart from the readable
 * text.
 */
import { XIcon } from '@phosphor-icons/react';
import { useState } from 'react';
import { formatTimeOfDay } from '../../shared/format-date.ts';
import { Button, IconButton } from '../kit/button.tsx';
import { NoticeIcon } from '../kit/notice-line.tsx';
import { ProgressBar } from '../kit/progress.tsx';
import { tipAttribute } from '../kit/tip.ts';
import { bandOf, type Notice } from './notice.ts';
import { canRun, runNoticeAction } from './notice-action.ts';
import { notices } from './notices.ts';

/** One notice of the list, in its own words: outside text is never markup. */
export function NoticeRow({ notice, go }: { notice: Notice; go(address: string): void }) {
  // Progress is compared with undefined further down, so a bar at 0 is still drawn.
  const { key, tone, title, detail, action, rawError, progress, updatedAt } = notice;
  const [isRunning, setIsRunning] = useState(false);
  const run = async () => {
    if (!action) return;
    setIsRunning(true);
    // A failing action doesn't throw here, as runNoticeAction catches and logs it. The busy state
    // is therefore cleared after a failure too, and the button can be pressed again.
    await runNoticeAction(action, go);
    setIsRunning(false);
  };
  return (
    <li className="flex gap-2 px-3 py-1.5">
      <span className="flex h-6 items-center">
        <NoticeIcon kind={tone} />
      </span>
      <div className="min-w-0 flex-1 py-1">
        <p className="break-words" {...tipAttribute(undefined, rawError)}>
          {title}
        </p>
        {progress !== undefined && <ProgressBar label={title} part={progress} className="mt-1.5" />}
        {detail && <p className="mt-0.5 break-words text-muted-foreground">{detail}</p>}
        {action && canRun(action) && (
          <Button
            size="small"
            className="mt-1.5"
            busy={isRunning ? action.label : undefined}
            onClick={() => void run()}
          >
            {action.label}
          </Button>
        )}
      </div>
      {bandOf(notice) === 'done' && (
        <span className="py-1 font-stretch-semi-condensed text-muted-foreground">{formatTimeOfDay(updatedAt)}</span>
      )}
      {tone !== 'working' && (
        <IconButton
          icon={XIcon}
          label="Dismiss"
          size="small"
          aria-label={`Dismiss: ${title}`}
          onClick={() => notices.dismiss(key)}
        />
      )}
    </li>
  );
}

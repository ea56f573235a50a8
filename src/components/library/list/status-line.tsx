/*
 * Shows the latest notice of the triage status, with Undo and Move buttons when the notice brings
 * those functions. Errors are written out in full; other texts are cut to one line and carry the
 * whole text as a tip.
 */
import { useStore } from 'zustand';
import { Button } from '../../kit/button.tsx';
import { cx } from '../../kit/class-names.ts';
import { Spinner } from '../../kit/glyph.tsx';
import { tipAttribute } from '../../kit/tip.ts';
import { triageStatus } from '../triage/match-triage.ts';

/** What has just been done with matches, and the way back. */
export function StatusLine({ className }: { className?: string }) {
  const notice = useStore(triageStatus.store, (status) => status.notice);
  // Without a notice these are undefined. The status element is drawn even then, because screen
  // readers announce text that appears in a live region already on the page.
  const { tone, text, undo, move } = notice ?? {};
  return (
    <div role="status" className="min-w-0">
      {notice && (
        <div className={cx('flex items-center gap-1', className)}>
          {tone === 'working' && <Spinner className="text-you-ink" />}
          <span
            className={cx('min-w-0 flex-1', tone === 'error' ? 'text-bad-ink' : 'truncate')}
            {...tipAttribute(tone === 'error' ? undefined : text)}
          >
            {text}
          </span>
          {undo && (
            <Button look="quiet" size="small" onClick={() => void undo()}>
              Undo
            </Button>
          )}
          {move && (
            <Button look="quiet" size="small" onClick={() => void move()}>
              Move
            </Button>
          )}
        </div>
      )}
    </div>
  );
}

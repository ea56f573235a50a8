/*
 * Offers to keep, file or delete a new match on its review page, by button or by shortcut. Keeping
 * happens at once, while filing and deleting go through triage.ask, which needs an answer first.
 * Once the match is kept or settling, the buttons give way and the shortcuts are switched off with
 * them.
 */
import { useStore } from 'zustand';
import type { LibraryVideo } from '../../../shared/records/library.ts';
import { useChord } from '../../keys/keybinds-store.ts';
import { useShortcut } from '../../keys/use-shortcut.ts';
import { Button } from '../../kit/button.tsx';
import { listPlace } from '../list/list-pin.tsx';
import { StatusLine } from '../list/status-line.tsx';
import { isNewMatch } from '../match-facts.ts';
import { triage, triageStatus } from './match-triage.ts';

/** Decides about a new match while it is watched. */
export function ReviewTriage({ match }: { match: LibraryVideo }) {
  const isSettling = useStore(triageStatus.store, ({ settling }) => settling.has(match.path));
  const isWaiting = isNewMatch(match) && !isSettling;
  const keep = () => void triage.keep([match], 'player');
  const file = () => triage.ask({ kind: 'file', videos: [match], source: 'player' });
  const remove = () => triage.ask({ kind: 'delete', videos: [match], source: 'player' });
  // These hooks have to run on each render, so they stand before the early return and are turned
  // off by enabled.
  useShortcut('triage.keep', keep, { enabled: isWaiting });
  useShortcut('triage.keepInFolder', file, { enabled: isWaiting });
  useShortcut('triage.delete', remove, { enabled: isWaiting });
  const chords = {
    keep: useChord('triage.keep'),
    file: useChord('triage.keepInFolder'),
    remove: useChord('triage.delete'),
  };
  const isListHidden = useStore(listPlace, ({ isHidden }) => isHidden);
  // With the list in view, nothing is shown here.
  if (!isWaiting) return isListHidden && <StatusLine />;
  return (
    <div className="flex items-center">
      <span className="mr-1.5 text-muted-foreground">New match</span>
      <Button look="quiet" size="small" chord={chords.keep} onClick={keep}>
        Keep
      </Button>
      <Button look="quiet" size="small" chord={chords.file} onClick={file}>
        File
      </Button>
      <Button look="quiet" size="small" chord={chords.remove} onClick={remove}>
        Delete
      </Button>
    </div>
  );
}

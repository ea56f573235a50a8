/*
 * Shows the dialog that the triage store holds as open, or nothing. Since the question lives in
 * that store, a page begins one through triage and needs no dialog of its own. Closing goes back
 * through triage.closeDialog, while confirming starts the work in removal without waiting for it.
 */
import { useStore } from 'zustand';
import { ConfirmDialog } from '../../kit/dialog.tsx';
import { canShrink } from '../match-facts.ts';
import { useShrinkJobs } from '../status/jobs.ts';
import { FilingPicker } from './filing-picker.tsx';
import { removal, triage } from './match-triage.ts';
import { matchCount } from './match-words.ts';
import type { TriageDialog } from './triage.ts';

function DeleteDialog({ videos, source }: TriageDialog) {
  // Called for its subscription: removal.isShrinking just reads the latest jobs, so without this
  // the dialog would not follow a job that starts or ends.
  useShrinkJobs();
  const [only] = videos;
  const single = videos.length === 1 ? only : undefined;
  // Kept apart from canShrink below, so a match on its way still shows the choice, but disabled.
  const isShrinking = single && removal.isShrinking(single.path);
  return (
    <ConfirmDialog
      open
      title={single ? 'Delete this match?' : `Delete ${matchCount(videos.length)}?`}
      confirm={single ? 'Delete' : `Delete ${matchCount(videos.length)}`}
      onClose={() => triage.closeDialog()}
      onConfirm={() => void removal.delete(videos, source)}
      instead={
        single && canShrink(single)
          ? {
              label: isShrinking ? 'Shrinking to 2D…' : 'Shrink to 2D instead',
              disabledReason: isShrinking ? "It's on its way" : undefined,
              onChoose: () => void removal.shrink(single),
            }
          : undefined
      }
    >
      {single
        ? `${single.name.replace(/\.(mkv|mp4)$/i, '')} will be removed for good, along with its match data and 2D replay.`
        : 'They will be removed for good, along with their match data and 2D replays.'}
    </ConfirmDialog>
  );
}

/**
 * Isn't marked as dangerous, although the picture can't be brought back; the text says so instead.
 */
const ShrinkDialog = ({ videos }: TriageDialog) => (
  <ConfirmDialog
    open
    danger={false}
    title={`Shrink ${matchCount(videos.length)} to 2D?`}
    confirm={`Shrink ${matchCount(videos.length)}`}
    onClose={() => triage.closeDialog()}
    onConfirm={() => void removal.shrinkAll(videos)}
  >
    Their picture is removed for good. Audio, notes and 2D replays stay.
  </ConfirmDialog>
);

/** What the triage of matches has to ask, whichever page began it. */
export function TriageDialogs() {
  const { open } = useStore(triage.dialog);
  if (!open) return null;
  if (open.kind === 'file') return <FilingPicker request={open} />;
  return open.kind === 'delete' ? <DeleteDialog {...open} /> : <ShrinkDialog {...open} />;
}

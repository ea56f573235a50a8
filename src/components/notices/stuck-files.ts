/*
 * Turns a disk status into the title, detail and action of a notice about recordings that can't be
 * deleted. The detail is put together from a cause, an effect and a fix, each worded for one file
 * or several. The cause and fix depend on the error codes, the effect on how much space is stuck.
 */
import type { DiskStatus } from '../../shared/records/disk-status.ts';
import { oldRecordings } from '../../shared/storage-cleanup-message.ts';
import type { NoticeAction } from './notice.ts';

export const storageAction: NoticeAction = {
  type: 'open-settings',
  label: 'Open storage settings',
  section: 'storage',
};

/** What to say about old recordings that can't be deleted; nothing when all could be. */
export function stuckFilesNotice(status: DiskStatus) {
  const { lockedFileCount = 0, undeletableCodes = [], undeletableGB = 0, undeletablePaths = [], limitGB } = status;
  if (lockedFileCount === 0) return undefined;
  const isOne = lockedFileCount === 1;
  const them = isOne ? 'it' : 'them';
  // The length check matters because every is true for an empty list, which would blame another
  // program without any code.
  const isBusy = undeletableCodes.length > 0 && undeletableCodes.every((code) => code === 'EBUSY');
  const cause = isBusy
    ? `${isOne ? "It's" : "They're"} open in another program`
    : `Windows won't let Tolvanex remove ${them}`;
  const effect =
    undeletableGB >= limitGB
      ? `and ${isOne ? 'it fills' : 'they fill'} your ${limitGB} GB limit, so only your newest match is kept`
      : `so other old matches go sooner to stay under your ${limitGB} GB limit`;
  const fix = isBusy ? 'Close it to fix this.' : `Delete ${them} yourself to fix this.`;
  // Only the first path is offered, even when several files are stuck.
  const [path] = undeletablePaths;
  const action: NoticeAction = path ? { type: 'reveal', label: 'Show in folder', path } : storageAction;
  return {
    title: `Tolvanex can't delete ${oldRecordings(lockedFileCount)}`,
    detail: `${cause}, ${effect}. ${fix}`,
    action,
  };
}

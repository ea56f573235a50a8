/*
 * Shows the model's save error above the settings it concerns, with the raw error as a tip on the
 * message. Dismissing clears the error in the model, so it goes for every reader.
 */
import { XIcon } from '@phosphor-icons/react';
import { IconButton } from '../kit/button.tsx';
import { NoticeIcon } from '../kit/notice-line.tsx';
import { tipAttribute } from '../kit/tip.ts';
import { settingsModel, useSaveError } from './settings.ts';
import type { SettingsKey } from './settings-model.ts';

/** Tells that a change of these settings didn't take. */
export function SaveProblem({ keys }: { keys: SettingsKey[] }) {
  // Stays undefined while the error is about other keys.
  const error = useSaveError(...keys);
  if (!error) return null;
  return (
    <div role="alert" className="mb-4 flex items-center gap-2 rounded-sm bg-muted py-1 pr-1 pl-3">
      <NoticeIcon kind="error" />
      <p className="flex-1" {...tipAttribute(undefined, error.rawError)}>
        {error.message}
      </p>
      <IconButton icon={XIcon} label="Dismiss" size="small" onClick={() => settingsModel.dismissSaveError()} />
    </div>
  );
}

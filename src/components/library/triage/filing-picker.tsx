/*
 * Asks for the folder of one or more matches and hands the answer to triage.confirmFiling. The
 * settings give the folders and a suggestion, filingOptions orders them by what is typed, and the
 * result is turned into rows for the Picker. A click and a digit key both lead back to the same
 * option through its place in the list. A single match can also get a name here, and a rule for
 * its source.
 */
import { FolderSimpleIcon, PlusIcon } from '@phosphor-icons/react';
import { useState } from 'react';
import { Dialog } from '../../kit/dialog.tsx';
import { Check } from '../../kit/on-off.tsx';
import { Picker, type PickerOption } from '../../kit/picker.tsx';
import { TextField } from '../../kit/text-field.tsx';
import { settingsModel } from '../../settings/settings.ts';
import { isNewMatch } from '../match-facts.ts';
import { filingFolders, ruleFor, sourceNames, suggestionFor } from './filing-rules.ts';
import { matchNameOf, triage } from './match-triage.ts';
import { matchCount } from './match-words.ts';
import { type FilingOption, filingOptions } from './picker-options.ts';
import type { FilingRequest } from './triage.ts';

/** Where to? Typing finds folders, or names new ones. */
export function FilingPicker({ request }: { request: FilingRequest }) {
  const { videos, alreadyKept } = request;
  const settings = settingsModel.settings();
  const [only] = videos;
  const single = videos.length === 1 ? only : undefined;
  // With several matches there is no single source to go by, so the folder used last is what can
  // be suggested.
  const suggested = suggestionFor(settings, single)?.folder;
  const [typed, setTyped] = useState('');
  const [name, setName] = useState('');
  // Read once when the dialog opens: the box starts checked if the source already has a rule.
  const [remember, setRemember] = useState(Boolean(single && ruleFor(settings, single)));

  const folders = [...filingFolders(settings).values()];
  // The suggestion moves to the front and is taken out of its old place, so it is listed once and
  // gets the key 1.
  const offered = suggested ? [suggested, ...folders.filter(({ id }) => id !== suggested.id)] : folders;
  const options = filingOptions(offered, typed);
  // Has to stay one for one with options, since onPick uses the index of a row here to find its
  // option there.
  const shown = options.map((option, i): PickerOption => {
    if ('newPath' in option) return { id: 'new', text: `Create ${option.newPath}`, icon: PlusIcon, quiet: true };
    const { id, path } = option.folder;
    return {
      id,
      text: path,
      icon: FolderSimpleIcon,
      tag: single && id === suggested?.id ? 'Suggested' : undefined,
      chord: !typed && i < 9 ? String(i + 1) : undefined,
    };
  });

  const confirm = (option: FilingOption | undefined) => {
    if (!option) return;
    const target = 'newPath' in option ? { path: option.newPath } : { folderId: option.folder.id };
    void triage.confirmFiling(request, { target, typed: typed !== '', customName: name, remember });
  };
  const what = single ? matchNameOf(single) : matchCount(videos.length);
  // One new match among several is enough to say Keep.
  const title = !alreadyKept && videos.some(isNewMatch) ? `Keep ${what} in a folder` : `Move ${what} to a folder`;
  return (
    <Dialog open title={title} onClose={() => triage.closeDialog()}>
      <div
        onKeyDownCapture={(event) => {
          // Digits choose while nothing is typed; after that they belong to the folder's name, as
          // in "Season 3".
          const place =
            /^[1-9]$/.test(event.key) && !typed && event.target instanceof HTMLInputElement ? event.key : '';
          // A digit in the name field, or one beyond the last option, goes through as text.
          if (!place || (event.target as HTMLInputElement).name === 'match-name' || !options[Number(place) - 1]) return;
          event.preventDefault();
          // A held key is swallowed above but doesn't confirm again.
          if (!event.repeat) confirm(options[Number(place) - 1]);
        }}
      >
        <Picker
          label="Folder"
          placeholder="Find a folder, or type a new one"
          query={typed}
          onQuery={setTyped}
          options={shown}
          onPick={({ id }) => confirm(options[shown.findIndex((option) => option.id === id)])}
          empty="Type a name to make your first folder. A / makes folders in folders."
          className="max-h-80"
        />
        {single && (
          <div className="mt-3 grid gap-2 border-t border-border pt-3">
            <div className="flex items-center gap-2">
              <span aria-hidden className="text-muted-foreground">
                Call it
              </span>
              <TextField
                name="match-name"
                label="Name of the match"
                placeholder={matchNameOf(single)}
                value={name}
                onChange={setName}
                className="flex-1"
              />
            </div>
            {single.demo && (
              <Check on={remember} onChange={setRemember}>
                {`Put every new ${sourceNames[single.demo.source]} match there`}
              </Check>
            )}
          </div>
        )}
      </div>
    </Dialog>
  );
}

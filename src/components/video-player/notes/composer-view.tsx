/*
 * The form for one note, new or existing. Text and picture live in the composer, and each
 * keystroke goes there; the form itself only remembers whether a save is running. The button and
 * Ctrl or Cmd with Enter lead to the same save, which closes the note through the composer once it
 * is stored. Closing by Escape or the cross leaves unsaved work as a draft.
 */
import { XIcon } from '@phosphor-icons/react';
import { type Ref, useState } from 'react';
import { Button, IconButton } from '../../kit/button.tsx';
import type { Composer, Composition } from './composer.ts';
import { currentVersion } from './note-tags.ts';
import { PictureDraftView } from './picture-draft-view.tsx';
import { TagTextArea } from './tag-text-area.tsx';
import { type ClockLabel, momentName } from './use-note-clock.ts';

type ComposerViewProps = {
  field: Ref<HTMLTextAreaElement>;
  composer: Composer;
  composition: Composition;
  label: ClockLabel;
  /** Answers false when the note isn't stored, and stays open. */
  onSave(composition: Composition): Promise<boolean>;
};

/** Where a note is written or changed. */
export function ComposerView({ field, composer, composition, label, onSave }: ComposerViewProps) {
  const { text, prompt, note, picture } = composition;
  const [isSaving, setIsSaving] = useState(false);
  // Spaces alone count as nothing, but a picture is enough, even one still loading. A stored note
  // with a snapshot or a pin may lose all its text.
  const isEmpty = !text.trim() && picture.status === 'none' && !note?.snapshot && !note?.pin;
  const save = async () => {
    // The shortcut doesn't pass through the button, so both conditions have to be checked here as
    // well.
    if (isEmpty || isSaving) return;
    setIsSaving(true);
    // Passes on the composition that was saved, not whatever is open by then: the composer
    // compares the two and leaves a note begun meanwhile alone.
    if (await onSave(composition)) composer.finish(composition);
    else setIsSaving(false);
  };
  return (
    <form
      aria-label={note ? 'Edit note' : 'New note'}
      className="grid gap-2 border-t border-border p-3 pt-2"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load a page.
        event.preventDefault();
        void save();
      }}
      onKeyDown={(event) => {
        // React tells of keys in the large picture, too: there Escape closes that alone.
        if (event.key === 'Escape' && event.currentTarget.contains(event.target as Element)) composer.close();
        // Enter alone stays with the text area, for a new line.
        if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return;
        event.preventDefault();
        void save();
      }}
    >
      <header className="flex items-center gap-2 font-stretch-semi-condensed">
        <span className="font-semibold">{note ? 'Edit note' : 'New note'}</span>
        <span className="text-muted-foreground">{momentName(label)}</span>
        <IconButton icon={XIcon} size="small" label="Close" className="ml-auto" onClick={() => composer.close()} />
      </header>
      <PictureDraftView composer={composer} composition={composition} />
      <TagTextArea
        ref={field}
        label="Note"
        autoFocus
        placeholder={prompt ?? 'What happened, and what would you do next time? #tag it'}
        value={text}
        version={note ? note.v : currentVersion}
        readOnly={isSaving}
        onFocus={({ currentTarget }) => currentTarget.setSelectionRange(text.length, text.length)}
        onChange={(next) => composer.write(next)}
      />
      <Button
        submits
        look="primary"
        busy={isSaving ? 'Saving' : undefined}
        chord="Ctrl+Enter"
        disabledReason={isEmpty ? 'Write something first' : undefined}
        className="justify-self-end"
      >
        Save
      </Button>
    </form>
  );
}

/*
 * Lists the actions by group with their current chords and records a new chord for the row that is
 * pressed. The recorded chord is judged against the current table: an unchanged one does nothing,
 * a free one is saved at once, and a taken one opens a popover that asks whether to move it. The
 * parent owns the overrides, so each change leaves as a whole map through onSave and shows in the
 * rows once it comes back as a prop. Local state holds only passing things: the recording row, the
 * open question and the map from before a reset.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { Button } from '../kit/button.tsx';
import { KeyCaps } from '../kit/key-caps.tsx';
import { Popover } from '../kit/popover.tsx';
import { Press } from '../kit/press.tsx';
import { bindingTable, type ChordOverrides, withChord } from './keybinds-store.ts';
import { judgeChord, recordChord } from './record-chord.ts';
import { type ActionId, actionIds, shortcutGroups, shortcuts } from './shortcuts.ts';

type ShortcutEditorProps = {
  /** The settings key `keybinds`. */
  overrides: ChordOverrides;
  /** Takes the whole map, never a single entry. */
  onSave(overrides: ChordOverrides): void;
  /** The actions to offer; all, unless some have no screen yet. */
  actions?: readonly ActionId[];
};

/**
 * A chord that waits for the user's answer: `id` wants it, and the actions in `by` hold it now and
 * would lose it. `row` is the pressed element, kept as the popover's anchor.
 */
type Taken = { id: ActionId; chord: string; by: ActionId[]; row: HTMLElement };

export function ShortcutEditor({ overrides, onSave, actions = actionIds }: ShortcutEditorProps) {
  // One row at most waits for keys. Its blur handler clears this only while that same row is
  // recording, so a row that loses focus can't cancel another one.
  const [recording, setRecording] = useState<{ id: ActionId; row: HTMLElement }>();
  const [taken, setTaken] = useState<Taken>();
  const [beforeReset, setBeforeReset] = useState<ChordOverrides>();
  const table = bindingTable(overrides);

  // A later save forgets the map from before the reset, because bringing it back would overwrite
  // the newer choice. Undoing the reset passes through here too, so it works once.
  const save = (next: ChordOverrides) => {
    setBeforeReset(undefined);
    onSave(next);
  };
  // As an effect event this sees the latest table and overrides, although the effect below
  // restarts only when `recording` changes.
  const onChord = useEffectEvent((chord: string | undefined) => {
    setRecording(undefined);
    // `recording` still holds the row here, since setting state doesn't change the value of this
    // render. Escape arrives as undefined and saves nothing.
    if (!recording || !chord) return;
    const judged = judgeChord(recording.id, chord, table);
    if (judged.outcome === 'free') save(withChord(overrides, recording.id, chord));
    if (judged.outcome === 'taken') setTaken({ ...recording, chord, by: judged.by });
  });
  // recordChord returns its stop function, which React runs as the cleanup, so the window listener
  // goes when recording ends, moves to another row or the editor unmounts.
  useEffect(() => (recording ? recordChord((chord) => onChord(chord)) : undefined), [recording]);

  // Any entry counts as a change, even an empty chord. The button offers to undo a reset only once
  // the emptied map has come back from the parent.
  const isDefault = Object.keys(overrides).length === 0;
  return (
    <section aria-label="Shortcuts">
      <div className="mb-4 flex items-center">
        <h1 className="flex-1 text-head">Shortcuts</h1>
        {beforeReset && isDefault ? (
          <Button look="quiet" size="small" className="-mr-2" onClick={() => save(beforeReset)}>
            Undo reset
          </Button>
        ) : (
          <Button
            look="quiet"
            size="small"
            className="-mr-2"
            disabledReason={isDefault ? 'You haven’t changed any' : undefined}
            onClick={() => {
              onSave({});
              // `overrides` is still the map from before the reset, as the prop doesn't change
              // during the click.
              setBeforeReset(overrides);
            }}
          >
            Reset all
          </Button>
        )}
      </div>
      {shortcutGroups.map(({ id: groupId, title, ...group }) => {
        const ids = actions.filter((id) => shortcuts[id].group === groupId);
        if (ids.length === 0) return null;
        return (
          <section key={groupId} aria-label={title} className="mb-6">
            <h2 className="mb-1.5 font-semibold">
              {title}
              {'hint' in group && <span className="ml-2 font-normal text-muted-foreground">{group.hint}</span>}
            </h2>
            <div className="grid grid-cols-2 gap-x-12">
              {ids.map((id) => (
                <div key={id} className="h-8 border-t border-border">
                  <Press
                    aria-pressed={recording?.id === id}
                    onClick={({ currentTarget }) => setRecording({ id, row: currentTarget })}
                    onBlur={() => recording?.id === id && setRecording(undefined)}
                    className="-mx-2 flex h-full w-[calc(100%+16px)] items-center gap-1 px-2 text-left transition-colors hover:bg-hover"
                  >
                    <span className="min-w-0 flex-1 truncate">{shortcuts[id].does}</span>
                    {recording?.id === id ? (
                      <>
                        <span className="text-muted-foreground">Press the new keys</span>
                        <span className="h-4 w-11 rounded-[3px] border border-ring bg-muted" />
                      </>
                    ) : (
                      <KeyCaps chord={table[id]} />
                    )}
                    {!table[id] && recording?.id !== id && <span className="text-muted-foreground">No key</span>}
                  </Press>
                </div>
              ))}
            </div>
          </section>
        );
      })}
      <Popover
        label="This key is taken"
        align="end"
        anchor={taken?.row}
        open={taken !== undefined}
        onOpenChange={(open) => !open && setTaken(undefined)}
      >
        {taken && (
          <div className="w-70">
            <p className="flex flex-wrap items-center gap-1">
              <KeyCaps chord={taken.chord} /> is already “{taken.by.map((id) => shortcuts[id].does).join('” and “')}”.
            </p>
            <div className="mt-3 flex justify-end gap-2">
              <Button size="small" onClick={() => setTaken(undefined)}>
                Leave it there
              </Button>
              <Button
                size="small"
                look="primary"
                onClick={() => {
                  // Passing `taken.by` empties the chords of the losing actions in the same map,
                  // so the parent gets the move as one save.
                  save(withChord(overrides, taken.id, taken.chord, taken.by));
                  setTaken(undefined);
                }}
              >
                Use it here
              </Button>
            </div>
          </div>
        )}
      </Popover>
    </section>
  );
}

import { useSyncExternalStore } from 'react';
import { formatKeyChord, type KeyChord, parseKeyChord } from '../../shared/key-chord.ts';
import { type KeyPress, matchesChord } from './key-press.ts';
import { type ActionId, actionIds, shortcuts } from './shortcuts.ts';

/** The settings key `keybinds`: the user's chord per action, an empty text where the user wants none. */
export type ChordOverrides = Readonly<Record<string, string>>;

/** The chord that each action has now, in its one spelling. An action without a key has an empty text. */
export type BindingTable = Readonly<Record<ActionId, string>>;

export function bindingTable(overrides: ChordOverrides = {}): BindingTable {
  const chordOf = (id: ActionId) => {
    const override = overrides[id];
    if (override === '') return '';
    // A text that no longer reads as a chord must not leave the action without a key.
    const chord = (typeof override === 'string' && parseKeyChord(override)) || parseKeyChord(shortcuts[id].chord);
    return chord ? formatKeyChord(chord) : '';
  };
  return Object.fromEntries(actionIds.map((id) => [id, chordOf(id)])) as BindingTable;
}

/** The other actions that already have the chord. */
export const chordConflicts = (id: ActionId, chord: string, table: BindingTable) =>
  actionIds.filter((other) => other !== id && table[other] === chord);

/** The whole map to save: settings merge shallowly, so a single entry would erase all others. */
export function withChord(overrides: ChordOverrides, id: ActionId, chord: string, losers: readonly ActionId[] = []) {
  return { ...overrides, [id]: chord, ...Object.fromEntries(losers.map((loser) => [loser, ''])) };
}

let table = bindingTable();
let parsed = new Map<string, KeyChord | null>();
const listeners = new Set<() => void>();

function parsedChord(id: ActionId) {
  let chord = parsed.get(id);
  if (chord === undefined) {
    chord = parseKeyChord(table[id]);
    parsed.set(id, chord);
  }
  return chord;
}

export const keybindsStore = {
  setOverrides(next: ChordOverrides) {
    const nextTable = bindingTable(next);
    // Settings arrive again after every save: labels need to hear of it only when a chord changed.
    if (actionIds.every((id) => nextTable[id] === table[id])) return;
    table = nextTable;
    parsed = new Map();
    for (const listener of listeners) listener();
  },
  table: () => table,
  matches(press: KeyPress, id: ActionId) {
    if (!matchesChord(press, parsedChord(id))) return false;
    // Russian keyboards type a full stop where others have the slash: a press does what it types, not both.
    const { key, ctrlKey, altKey, shiftKey, metaKey } = press;
    const typed = { key, code: '', ctrlKey, altKey, shiftKey, metaKey };
    return matchesChord(typed, parsedChord(id)) || !actionIds.some((other) => matchesChord(typed, parsedChord(other)));
  },
  subscribe(listener: () => void) {
    listeners.add(listener);
    return () => {
      listeners.delete(listener);
    };
  },
};

/** The chord to print beside an action; empty while it has none. */
export const useChord = (id: ActionId) =>
  useSyncExternalStore(keybindsStore.subscribe, () => keybindsStore.table()[id]);

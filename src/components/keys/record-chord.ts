import { eventToChord } from './key-press.ts';
import { type BindingTable, chordConflicts } from './keybinds-store.ts';
import type { ActionId } from './shortcuts.ts';

type Recorded = { outcome: 'unchanged' } | { outcome: 'free' } | { outcome: 'taken'; by: ActionId[] };

/** What a newly pressed chord means for the action that waits for it. */
export function judgeChord(id: ActionId, chord: string, table: BindingTable): Recorded {
  if (chord === table[id]) return { outcome: 'unchanged' };
  const by = chordConflicts(id, chord, table);
  return by.length > 0 ? { outcome: 'taken', by } : { outcome: 'free' };
}

/** Takes every key press ahead of all others until one makes a chord, or Escape gives none. */
export function recordChord(done: (chord: string | undefined) => void) {
  const stop = new AbortController();
  const onKeyDown = (event: KeyboardEvent) => {
    event.preventDefault();
    event.stopImmediatePropagation();
    if (event.repeat) return;
    const chord = eventToChord(event);
    if (!chord && event.key !== 'Escape') return;
    stop.abort();
    done(chord);
  };
  window.addEventListener('keydown', onKeyDown, { capture: true, signal: stop.signal });
  return () => stop.abort();
}

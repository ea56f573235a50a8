/*
 * Checks that key presses and stored chords agree both ways: what a press records as must match
 * that same press, and what a chord is turned into must record as the chord again. Presses are
 * written as short strings, which one helper turns into plain objects, so no browser events are
 * needed. Later tests go through the binding table and the keybinds store, asking about conflicts,
 * overrides and notifications. The store is shared by the whole module, so a test that sets
 * overrides has to clear them again.
 */
import { expect, test } from 'vitest';
import { parseKeyChord } from '../../shared/key-chord.ts';
import { chordToKeyPress, eventToChord, type KeyPress, matchesChord } from './key-press.ts';
import { bindingTable, chordConflicts, keybindsStore, withChord } from './keybinds-store.ts';
import { actionIds } from './shortcuts.ts';

/** `Shift+Slash ?` is the key Slash with Shift held, typing a question mark. */
function press(text: string): KeyPress {
  // Only the part before the space is split at plus signs, which lets `NumpadAdd +` type a plus.
  // `Ctrl+KeyK л` gives the code KeyK, the key л and ctrlKey true. A typed space would be lost in
  // the split, so ␣ stands for it.
  const [held = '', key = ''] = text.split(' ');
  const parts = held.split('+');
  return {
    key: key === '␣' ? ' ' : key,
    code: parts.at(-1) ?? '',
    ctrlKey: parts.includes('Ctrl'),
    metaKey: parts.includes('Meta'),
    altKey: parts.includes('Alt'),
    shiftKey: parts.includes('Shift'),
  };
}

test.each([
  { name: 'letter', pressed: 'KeyK k', chord: 'K' },
  { name: 'letter of another layout, where it is written', pressed: 'KeyQ a', chord: 'A' },
  { name: 'letter where others have a semicolon', pressed: 'Semicolon m', chord: 'M' },
  { name: 'comma where others have an M', pressed: 'KeyM ,', chord: ',' },
  { name: 'full stop where others have the slash', pressed: 'Slash .', chord: '.' },
  { name: 'digit that French keyboards type with Shift', pressed: 'Digit6 -', chord: '6' },
  { name: 'Meta counts as Ctrl', pressed: 'Meta+Shift+KeyK K', chord: 'Ctrl+Shift+K' },
  { name: 'Cyrillic with Ctrl, by place', pressed: 'Ctrl+KeyK л', chord: 'Ctrl+K' },
  { name: 'question mark', pressed: 'Shift+Slash ?', chord: '?' },
  { name: 'question mark of a German layout', pressed: 'Shift+Minus ?', chord: '?' },
  { name: 'shifted digit', pressed: 'Shift+Digit1 !', chord: 'Shift+1' },
  { name: 'shifted punctuation', pressed: 'Shift+Comma <', chord: 'Shift+,' },
  { name: 'Space', pressed: 'Ctrl+Space ␣', chord: 'Ctrl+Space' },
  { name: 'plus of the number pad', pressed: 'NumpadAdd +', chord: '+' },
  { name: 'named key', pressed: 'Alt+ArrowLeft ArrowLeft', chord: 'Alt+ArrowLeft' },
])('$name records as $chord and then matches', ({ pressed, chord }) => {
  expect(eventToChord(press(pressed))).toBe(chord);
  expect(matchesChord(press(pressed), parseKeyChord(chord))).toBe(true);
});

test.each(['Escape Escape', 'Shift+ShiftLeft Shift', 'Ctrl+ControlLeft Control', 'BracketLeft Dead'])(
  '%s records nothing',
  (pressed) => {
    // recordChord goes on waiting when it gets no chord, so Ctrl can go down first and the letter
    // after it.
    expect(eventToChord(press(pressed))).toBeUndefined();
  },
);

test.each([
  { pressed: 'KeyK л', chord: 'K', why: 'without a modifier only what the key types counts' },
  { pressed: 'Shift+KeyK K', chord: 'K', why: 'Shift is part of the chord' },
  { pressed: 'Ctrl+KeyK k', chord: 'K', why: 'Ctrl is part of the chord' },
  { pressed: 'Ctrl+Shift+Slash ?', chord: '?', why: 'the question mark stands without Ctrl' },
  { pressed: 'KeyK k', chord: '', why: 'the action has no key' },
])('$pressed is not "$chord": $why', ({ pressed, chord }) => {
  expect(matchesChord(press(pressed), parseKeyChord(chord))).toBe(false);
});

test('every default chord is free, spelt as it records, and can be pressed for the user', () => {
  const table = bindingTable();
  for (const id of actionIds) {
    // The table includes the action's own entry, so an empty list also shows that an action is not
    // in conflict with itself.
    expect(chordConflicts(id, table[id], table)).toEqual([]);
    const made = chordToKeyPress(table[id]);
    // If no press can be made from the chord, `made` itself is compared and the expectation fails.
    expect(made && eventToChord(made)).toBe(table[id]);
    expect(made && keybindsStore.matches(made, id)).toBe(true);
  }
});

test.each([
  { name: 'Russian full stop, at the place of the slash', pressed: 'Slash .', does: ['playback.frameForward'] },
  { name: 'Russian letter, at the place of the comma', pressed: 'Comma б', does: ['playback.frameBack'] },
  { name: 'Russian Ctrl+Z, by place', pressed: 'Ctrl+KeyZ я', does: ['draw.undo'] },
])('one press does one thing: $name', ({ pressed, does }) => {
  // Asking all actions shows a second match as an extra id. `Slash .` must give only the action on
  // the full stop, not also the search on the slash.
  expect(actionIds.filter((id) => keybindsStore.matches(press(pressed), id))).toEqual(does);
});

test('an override replaces the default; one that no longer reads does not', () => {
  // `Hyper+H` can't be read, so the default H stays. The empty string is a real choice, no key,
  // and must not fall back to Ctrl+Z.
  const table = bindingTable({ 'notes.newNote': 'shift+n', 'playback.holdLine': 'Hyper+H', 'draw.undo': '' });
  expect(table).toMatchObject({ 'notes.newNote': 'Shift+N', 'playback.holdLine': 'H', 'draw.undo': '' });
});

test('taking a chord keeps all earlier ones and leaves the loser without a key', () => {
  // The loser needs its empty entry: without one its default M would apply again and two actions
  // would share the key.
  const saved = withChord({ 'draw.undo': 'U' }, 'notes.newNote', 'M', ['view.toggleReplay']);
  expect(saved).toEqual({ 'draw.undo': 'U', 'notes.newNote': 'M', 'view.toggleReplay': '' });
});

test('labels hear of a chord only when it changed', () => {
  let heard = 0;
  const stop = keybindsStore.subscribe(() => heard++);
  // Ctrl+N is already the default here, so the map changes but no chord does.
  keybindsStore.setOverrides({ 'notes.newNote': 'Ctrl+N' });
  expect(heard).toBe(0);
  keybindsStore.setOverrides({ 'notes.newNote': 'N' });
  expect(heard).toBe(1);
  expect(keybindsStore.matches(press('KeyN n'), 'notes.newNote')).toBe(true);
  keybindsStore.setOverrides({});
  stop();
});

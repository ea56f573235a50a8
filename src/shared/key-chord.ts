/** One press of a key with its modifiers. Ctrl stands for Ctrl or the Meta key. */
export type KeyChord = { ctrl: boolean; alt: boolean; shift: boolean; key: string };

const modifiers: Record<string, 'ctrl' | 'alt' | 'shift'> = {
  ctrl: 'ctrl',
  control: 'ctrl',
  cmd: 'ctrl',
  meta: 'ctrl',
  alt: 'alt',
  option: 'alt',
  shift: 'shift',
};

const namedKeys = new Map(
  'Space Enter Tab Backspace Delete Insert Home End PageUp PageDown Escape ArrowUp ArrowDown ArrowLeft ArrowRight'
    .split(' ')
    .map((name) => [name.toLowerCase(), name]),
);
const otherNames: Record<string, string> = {
  ' ': 'Space',
  spacebar: 'Space',
  return: 'Enter',
  esc: 'Escape',
  del: 'Delete',
  up: 'ArrowUp',
  down: 'ArrowDown',
  left: 'ArrowLeft',
  right: 'ArrowRight',
};

/** One spelling for each key, whoever wrote it: a person, a browser or an older version. */
export function normalKeyName(key: string) {
  const lower = key.toLowerCase();
  // Not every capital is one character: "ß" would become "SS".
  if (/^[a-z]$/.test(lower) || /^f\d{1,2}$/.test(lower)) return lower.toUpperCase();
  return otherNames[lower] ?? namedKeys.get(lower) ?? key;
}

export function parseKeyChord(text: string): KeyChord | null {
  if (text === '') return null;
  // The plus key is also what joins the parts.
  const plus = text === '+' || text.endsWith('++');
  const parts = (plus ? text.slice(0, -1) : text).split('+');
  const key = normalKeyName(plus ? '+' : (parts.at(-1) ?? ''));
  if (key === '') return null;
  const chord: KeyChord = { ctrl: false, alt: false, shift: false, key };
  for (const part of parts.slice(0, -1)) {
    const modifier = modifiers[part.trim().toLowerCase()];
    if (!modifier) return null;
    chord[modifier] = true;
  }
  // Layouts reach the question mark with and without Shift.
  if (key === '?') chord.shift = false;
  return chord;
}

/** The parts as a person reads them, modifiers first. */
export const keyChordParts = ({ ctrl, alt, shift, key }: KeyChord) => [
  ...(ctrl ? ['Ctrl'] : []),
  ...(alt ? ['Alt'] : []),
  ...(shift ? ['Shift'] : []),
  key,
];

export const formatKeyChord = (chord: KeyChord) => keyChordParts(chord).join('+');

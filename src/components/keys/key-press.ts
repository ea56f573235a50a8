import { formatKeyChord, type KeyChord, normalKeyName, parseKeyChord } from '../../shared/key-chord.ts';

/** What is read of a keyboard event, and enough to make one. */
export type KeyPress = {
  key: string;
  code: string;
  ctrlKey: boolean;
  altKey: boolean;
  shiftKey: boolean;
  metaKey?: boolean;
};

/** Physical keys of punctuation, with what they type plain and with Shift. */
const punctuation: Record<string, [plain: string, shifted: string]> = {
  Minus: ['-', '_'],
  Equal: ['=', '+'],
  BracketLeft: ['[', '{'],
  BracketRight: [']', '}'],
  Backslash: ['\\', '|'],
  Semicolon: [';', ':'],
  Quote: ["'", '"'],
  Backquote: ['`', '~'],
  Comma: [',', '<'],
  Period: ['.', '>'],
  Slash: ['/', '?'],
};
const punctuationCodes = new Map(Object.entries(punctuation).map(([code, [plain]]) => [plain, code]));
const shiftedDigits = ')!@#$%^&*(';

/** Presses that never bind: Escape always closes something, the rest changes or composes other keys. */
const unbindable = new Set(
  'Escape Control Shift Alt AltGraph Meta OS Super Hyper Fn FnLock Symbol SymbolLock CapsLock NumLock ScrollLock'
    .split(' ')
    .concat('Dead', 'Process', 'Unidentified', ''),
);

const isLetter = (key: string) => /^[A-Za-z]$/.test(key);

function pressedKey({ key, code, shiftKey }: KeyPress, withModifier: boolean) {
  if (key === '?' && !withModifier) return '?';
  // What is written on the key comes before its place: French keyboards have their M where others have a semicolon.
  if (isLetter(key)) return key.toUpperCase();
  const digit = /^Digit(\d)$/.exec(code)?.[1];
  if (digit) return digit;
  if (!shiftKey && punctuationCodes.has(key)) return key;
  const letter = /^Key([A-Z])$/.exec(code)?.[1];
  if (letter) return letter;
  const plain = punctuation[code]?.[0];
  if (plain) return plain === '/' && shiftKey && !withModifier ? '?' : plain;
  return normalKeyName(key);
}

/** The chord that a press stands for when the user records it. */
export function eventToChord(press: KeyPress): string | undefined {
  if (unbindable.has(press.key)) return undefined;
  const ctrl = press.ctrlKey || Boolean(press.metaKey);
  const key = pressedKey(press, ctrl || press.altKey);
  return formatKeyChord({ ctrl, alt: press.altKey, shift: press.shiftKey && key !== '?', key });
}

function matchesKey({ key, code, shiftKey }: KeyPress, chord: KeyChord) {
  const wanted = chord.key;
  if (wanted === 'Space') return key === ' ' || code === 'Space';
  if (isLetter(wanted)) {
    // On its own a letter is what is written on the key; with a modifier the place counts as well.
    return key.toUpperCase() === wanted || (code === `Key${wanted}` && (chord.ctrl || chord.alt));
  }
  if (/^\d$/.test(wanted)) {
    return key === wanted || code === `Digit${wanted}` || (shiftKey && key === shiftedDigits[Number(wanted)]);
  }
  const wantedCode = punctuationCodes.get(wanted);
  if (wantedCode) {
    return key === wanted || code === wantedCode || (shiftKey && key === punctuation[wantedCode]?.[1]);
  }
  return key.toLowerCase() === wanted.toLowerCase();
}

export function matchesChord(press: KeyPress, chord: KeyChord | null) {
  if (!chord || (press.ctrlKey || Boolean(press.metaKey)) !== chord.ctrl || press.altKey !== chord.alt) return false;
  if (chord.key === '?') return press.key === '?' || (press.shiftKey && press.code === 'Slash');
  return press.shiftKey === chord.shift && matchesKey(press, chord);
}

/** A press that would trigger the chord, for whoever runs a shortcut without the keyboard. */
export function chordToKeyPress(text: string): KeyPress | undefined {
  const chord = parseKeyChord(text);
  if (!chord) return undefined;
  const { ctrl, alt, shift, key } = chord;
  const press = (typed: string, code: string, shiftKey = shift) => ({
    key: typed,
    code,
    ctrlKey: ctrl,
    altKey: alt,
    shiftKey,
  });
  if (key === 'Space') return press(' ', 'Space');
  if (key === '?') return press('?', 'Slash', true);
  if (isLetter(key)) return press(shift ? key : key.toLowerCase(), `Key${key}`);
  if (/^\d$/.test(key)) return press(shift ? (shiftedDigits[Number(key)] ?? key) : key, `Digit${key}`);
  const code = punctuationCodes.get(key);
  if (code) return press(punctuation[code]?.[shift ? 1 : 0] ?? key, code);
  return press(key, key);
}

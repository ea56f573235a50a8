/*
 * Parses each text and formats the result again, so one string covers both functions; `undefined`
 * marks a text that the parser refuses.
 */
import { expect, test } from 'vitest';
import { formatKeyChord, parseKeyChord } from './key-chord.ts';

// `Ctrl++` loses its last plus, splits into `Ctrl` and an empty part, and keeps `+` as key.
test.each([
  { text: 'Ctrl+Shift+K', same: 'Ctrl+Shift+K' },
  { text: 'shift+CMD+k', same: 'Ctrl+Shift+K' },
  { text: 'option+meta+left', same: 'Ctrl+Alt+ArrowLeft' },
  { text: ' ', same: 'Space' },
  { text: 'Ctrl+ ', same: 'Ctrl+Space' },
  { text: '+', same: '+' },
  { text: 'Ctrl++', same: 'Ctrl++' },
  { text: 'Shift+?', same: '?' },
  { text: 'f11', same: 'F11' },
  { text: 'ß', same: 'ß' },
  { text: '', same: undefined },
  { text: 'Ctrl+', same: undefined },
  { text: 'Hyper+K', same: undefined },
])('"$text" reads as $same', ({ text, same }) => {
  const chord = parseKeyChord(text);
  expect(chord ? formatKeyChord(chord) : undefined).toBe(same);
});

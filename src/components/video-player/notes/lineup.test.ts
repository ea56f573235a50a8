/*
 * Checks which console command a lineup hands out, both from a utility snapshot and from the words
 * of an older note.
 */
import { expect, test } from 'vitest';
import type { UtilitySnapshot } from '../../../shared/records/note.ts';
import { lineupInText, positionCommand } from './lineup.ts';

const origin = { x: 1, y: -2.5, z: 3 };
/**
 * Passing undefined as `from` gives the default origin as well.
 */
const throwWith = (command?: string, from: UtilitySnapshot['origin'] = origin): UtilitySnapshot => ({
  v: 1,
  kind: 'utility',
  map: 'de_mirage',
  round: 1,
  tick: 1,
  grenade: 'smoke',
  landing: origin,
  origin: from,
  command,
});

// Anything beyond the two known commands, be it after a semicolon or a line break, discards the
// whole text, and the origin is written with two decimals instead: -2.5 becomes -2.50.
test.each([
  { command: 'setpos 1 2 -3.5; setang 0 90 0', copied: 'setpos 1 2 -3.5; setang 0 90 0' },
  { command: 'setpos 1 2 3; quit', copied: 'setpos 1.00 -2.50 3.00' },
  { command: 'setpos 1 2 3\nexec evil', copied: 'setpos 1.00 -2.50 3.00' },
  { command: undefined, copied: 'setpos 1.00 -2.50 3.00' },
])('"$command" is copied as "$copied"', ({ command, copied }) => {
  expect(positionCommand(throwWith(command))).toBe(copied);
});

test('an old lineup keeps its command among its words', () => {
  expect(lineupInText({ content: 'Window smoke setpos 1 2 3;setang 4 5; rcon quit' })).toEqual({
    command: 'setpos 1 2 3;setang 4 5;',
    displayContent: 'Window smoke rcon quit',
    grenade: 'smoke',
  });
  expect(lineupInText({ content: 'Window smoke' })).toBeUndefined();
});

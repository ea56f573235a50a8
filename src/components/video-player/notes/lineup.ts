import type { Note, NoteSnapshot } from '../../../shared/records/note.ts';

const number = String.raw`-?\d+(?:\.\d+)?`;
const setpos = `setpos(?:_exact)? ${number} ${number} ${number}`;
const setang = `setang(?:_exact)? ${number} ${number}(?: ${number})?`;
const whole = new RegExp(`^${setpos}(?:; ?${setang})?;?$`);
const inText = new RegExp(`${setpos}(?:; ?${setang})?;?`);

const grenadeWords: Record<string, string> = {
  smoke: 'Smoke',
  flash: 'Flash',
  he: 'HE',
  molotov: 'Molotov',
  inferno: 'Molotov',
};

export const lineupLabel = (grenade?: string) =>
  grenade && grenadeWords[grenade] ? `${grenadeWords[grenade]} lineup` : 'Lineup';

/**
 * The console line that puts a player where a grenade was thrown from. Notes come from others, too, and a console obeys
 * whatever it is given: only the two plain commands are passed on, else the position is written anew.
 */
export function positionCommand(snapshot: NoteSnapshot | undefined): string | undefined {
  if (snapshot?.kind !== 'utility') return undefined;
  const { command, origin } = snapshot;
  if (command && whole.test(command.trim())) return command.trim();
  if (!origin || ![origin.x, origin.y, origin.z].every(Number.isFinite)) return undefined;
  return `setpos ${[origin.x, origin.y, origin.z].map((value) => value.toFixed(2)).join(' ')}`;
}

export type TextLineup = { command: string; grenade?: string; displayContent: string };

/** Old lineups are notes with their command among the words. */
export function lineupInText({ content, snapshot }: Pick<Note, 'content' | 'snapshot'>): TextLineup | undefined {
  const command = snapshot ? undefined : inText.exec(content)?.[0];
  if (!command) return undefined;
  const displayContent = content.replace(command, '').replace(/\s+/g, ' ').trim();
  const grenade = Object.keys(grenadeWords).find((kind) => new RegExp(`\\b${kind}\\b`, 'i').test(displayContent));
  return { command, displayContent, ...(grenade && { grenade }) };
}

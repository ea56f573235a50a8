/*
 * Writes an extract to one JSON file, entry by entry, with row tables going through their own
 * method. Smokes are held back until the end, where each trace is joined with the frames at the
 * same index.
 */
import { RowTable } from './match/row-table.ts';
import type { RawExtract } from './extract-match.ts';
import { JsonFile } from './json-file.ts';
import type { SmokeTrace } from './match-extract.ts';

/** Writes the file that the parse worker reads: a `MatchExtract`. `frames` holds each smoke's cloud. */
export function writeExtract(path: string, extract: RawExtract, frames: readonly SmokeTrace['frames'][]) {
  const file = new JsonFile(path);
  for (const [name, value] of Object.entries(extract)) {
    if (value instanceof RowTable) file.addTable(name, value);
    else if (name !== 'smokes') file.add(name, value);
  }
  const smokes = extract.smokes.map(({ trace }, i): SmokeTrace => {
    const grown = frames[i] ?? [];
    // A smoke without a cloud gets one empty frame at its start, so the list is never empty.
    return { ...trace, frames: grown.length > 0 ? grown : [{ tick: trace.startTick, added: [], removed: [] }] };
  });
  file.add('smokes', smokes);
  file.close();
}

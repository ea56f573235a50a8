/*
 * Writes an artifact as JSON through a GzipFile at a temporary path, then lets that file replace
 * the real one. The JSON is never built as one string: top-level fields go out one at a time, and
 * tables go out column by column. After each piece the writers await room() before they add more.
 */
import { rm } from 'node:fs/promises';
import type { Artifact } from '../../../../shared/records/artifact.ts';
import { replaceFile } from '../../storage/files/write-file.ts';
import { GzipFile } from './gzip-file.ts';
import { tableNames } from './slice-table.ts';
import { type Table, writeColumn } from './table-json.ts';

/** Tables may still be text. */
export type WritableArtifact = Omit<Artifact, 'ticks' | 'fightTicks'> & { ticks: Table; fightTicks?: Table };

/** Where an artifact is written before it takes its place. */
export const temporaryPathOf = (path: string) => `${path}.tmp`;

/** Writes the artifact whole or not at all. */
export async function writeArtifact(path: string, artifact: Artifact | WritableArtifact) {
  const temporaryPath = temporaryPathOf(path);
  try {
    const file = await GzipFile.create(temporaryPath);
    try {
      await writeJson(file, artifact);
      await file.end();
    } finally {
      // Closes the file also when writing failed, and before it is moved or removed below.
      await file.close();
    }
    // Reached only after end() and close() have succeeded, so a half-written file never replaces
    // the old one.
    await replaceFile(temporaryPath, path);
  } catch (error) {
    // A failed removal is swallowed, so the caller gets the error that stopped the writing.
    await rm(temporaryPath, { force: true }).catch(() => {});
    throw error;
  }
}

async function writeJson(file: GzipFile, artifact: Artifact | WritableArtifact) {
  // The first field written brings the opening brace, later ones a comma: `{"a":1` and then
  // `,"b":2`.
  let separator = '{';
  for (const [name, value] of Object.entries(artifact)) {
    // JSON has no undefined; a skipped field leaves the separator as it was.
    if (value === undefined) continue;
    file.write(`${separator}"${name}":`);
    separator = ',';
    if (tableNames.some((table) => table === name)) await writeTable(file, value as Partial<Table>);
    else file.write(JSON.stringify(value));
    await file.room();
  }
  file.write('}');
}

async function writeTable(file: GzipFile, table: Partial<Table>) {
  let separator = '{';
  for (const [name, column] of Object.entries(table)) {
    if (!column) continue;
    file.write(`${separator}"${name}":`);
    separator = ',';
    writeColumn(file, column);
    await file.room();
  }
  file.write('}');
}

/*
 * Parses one demo in a process of its own and sends the answer to its parent. The first message
 * brings the request; the demo is then unpacked, closed if it was cut off, read by the extractor
 * and written as an artifact, while the parent gets only a summary. Errors become answers too. The
 * process stays until the parent disconnects, then clears up and exits.
 */
import { mkdir, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { temporaryPathOf, writeArtifact } from '../artifact/write-artifact.ts';
import { buildArtifact } from './build-artifact.ts';
import { openLocalDemo, unpackDownload } from './open-demo.ts';
import type { ParseAnswer, WorkerRequest } from './parse-demo.ts';
import { readExtract } from './read-extract.ts';
import { copyDemo, finishDemo, whyUnfinished } from './repair-demo.ts';
import { runExtractor } from './run-extractor.ts';

const abort = new AbortController();
/**
 * Shared by all steps, so that a failed parse still tells what was noted before it failed.
 */
const notes: string[] = [];

async function parse({ demoPath, artifactPath, povSteamId, workFolder }: WorkerRequest): Promise<ParseAnswer> {
  await mkdir(workFolder, { recursive: true });
  const opened = await openLocalDemo(await unpackDownload(demoPath), workFolder);
  const whole = await finished(opened.demoPath, opened.isCopy, workFolder);
  const outPath = join(workFolder, 'extract.json');
  await runExtractor({ demoPath: whole, outPath, povSteamId }, abort.signal);
  const extract = readExtract(outPath);
  for (const { fromTick, toTick, reason } of extract.gaps) {
    notes.push(`[demo] ${basename(demoPath)}: damaged from tick ${fromTick} to ${toTick}: ${reason}`);
  }
  const artifact = buildArtifact(extract);
  await writeArtifact(artifactPath, artifact);
  const { mapName, tickrate, players, rounds, kills = [] } = artifact;
  return { ok: true, summary: { mapName, tickrate, players, rounds, kills }, notes };
}

/** A recording that was cut off is closed in a copy. */
async function finished(demoPath: string, isCopy: boolean, workFolder: string): Promise<string> {
  const reason = await whyUnfinished(demoPath);
  if (!reason) return demoPath;
  // The repair changes the file it is given, so a demo that isn't our copy is copied first; one we
  // unpacked is repaired where it lies.
  const path = isCopy ? demoPath : join(workFolder, 'finished.dem');
  if (!isCopy) await copyDemo(demoPath, path);
  const { trimmedBytes, commands, lastTick } = await finishDemo(path, reason);
  notes.push(
    `[demo] ${basename(demoPath)}: ${reason}; finalized it (dropped ${trimmedBytes} torn bytes, ${commands} commands, last tick ${lastTick})`,
  );
  return path;
}

/** What may be gone by the next try: a busy file, a full disk, a program that was stopped. */
const passingCodes = new Set(['EBUSY', 'EPERM', 'EACCES', 'EMFILE', 'ENFILE', 'ENOMEM', 'ENOSPC', 'EAGAIN', 'EIO']);

function failure(error: unknown): ParseAnswer {
  const { code, endedBy, message } = error as { code?: string; endedBy?: string; message?: string };
  // An error with endedBy counts as passing whatever its code is.
  const transient = passingCodes.has(String(code)) || Boolean(endedBy);
  return { ok: false, error: message ?? String(error), ...(transient && { transient }), notes };
}

async function clearUp({ workFolder, artifactPath }: WorkerRequest) {
  // Tells an extractor that is still running to stop before its folder is removed.
  abort.abort();
  // This file is named after the artifact, so removing the work folder doesn't take care of it.
  // Errors are swallowed here and below so that the exit is reached.
  await rm(temporaryPathOf(artifactPath), { force: true }).catch(() => {});
  await rm(workFolder, { recursive: true, force: true, maxRetries: 3, retryDelay: 100 }).catch(() => {});
  process.exit();
}

process.once('message', (request: WorkerRequest) => {
  // Answered, given up, or the app is gone.
  process.once('disconnect', () => void clearUp(request));
  void parse(request)
    .catch(failure)
    .then((answer) => process.connected && process.send?.(answer));
});

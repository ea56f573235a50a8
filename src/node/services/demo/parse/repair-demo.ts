import { constants } from 'node:fs';
import { chmod, copyFile, type FileHandle, open, stat } from 'node:fs/promises';
import {
  CommandFile,
  commandKinds,
  headerBytes,
} from '../../../../../native/tolvanex-demo-entities/recording/command-file.ts';

export type Repair = { reason: string; trimmedBytes: number; commands: number; lastTick: number };

const magic = 'PBDEMS2\0';
/** Where the header says at which byte the closing command lies. */
const infoPointerAt = 8;
const fileInfoKind = 2;
/** What the game writes where it has no tick. */
const noTick = 2147483647;

/** Why the game wouldn't open the demo; null when it is whole. */
export async function whyUnfinished(demoPath: string): Promise<string | null> {
  const { size } = await stat(demoPath);
  if (size < headerBytes) throw new Error('file is too small to be a demo');
  const header = Buffer.alloc(headerBytes);
  await withFile(demoPath, 'r', (file) => file.read(header, 0, headerBytes, 0));
  if (header.toString('latin1', 0, magic.length) !== magic) throw new Error('not a source2 demo');
  const pointer = header.readUInt32LE(infoPointerAt);
  if (pointer >= headerBytes && pointer < size) return null;
  return pointer === 0
    ? 'recording was never finalized (null DEM_FileInfo pointer)'
    : `DEM_FileInfo pointer ${pointer} lies past the end of the file`;
}

/**
 * Closes a recording that was cut off, behind its last whole command. Only for a file of our own: the user's
 * demo stays as it is.
 */
export async function finishDemo(demoPath: string, reason: string): Promise<Repair> {
  const { end, commands, lastTick } = lastCommandOf(demoPath);
  if (commands === 0) {
    throw new Error('command framing is unreadable, so this is damage rather than a missing tail');
  }
  const { size } = await stat(demoPath);
  const playbackTicks = [16, ...varint(lastTick)];
  const fileInfo = [...varint(fileInfoKind), ...varint(lastTick), ...varint(playbackTicks.length), ...playbackTicks];
  const pointer = Buffer.alloc(4);
  pointer.writeUInt32LE(end);
  await withFile(demoPath, 'r+', async (file) => {
    await file.truncate(end);
    await file.write(Buffer.from(fileInfo), 0, fileInfo.length, end);
    await file.write(pointer, 0, pointer.length, infoPointerAt);
    await file.sync();
  });
  return { reason, trimmedBytes: size - end, commands, lastTick };
}

export async function copyDemo(from: string, to: string) {
  await copyFile(from, to, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE);
  // The copy of a write-protected file is one too.
  await chmod(to, 0o600);
}

function lastCommandOf(demoPath: string) {
  const file = new CommandFile(demoPath);
  const last = { end: headerBytes, commands: 0, lastTick: 0 };
  try {
    for (let command = file.next(); command; command = file.next()) {
      last.end = file.position;
      last.commands++;
      if (command.tick >= 0 && command.tick < noTick) last.lastTick = Math.max(last.lastTick, command.tick);
      if (command.kind === commandKinds.stop) break;
    }
  } finally {
    file.close();
  }
  return last;
}

function varint(value: number): number[] {
  const bytes: number[] = [];
  for (let rest = value; ; rest = Math.floor(rest / 128)) {
    if (rest < 128) return [...bytes, rest];
    bytes.push((rest % 128) + 128);
  }
}

async function withFile<T>(path: string, flags: string, use: (file: FileHandle) => Promise<T>): Promise<T> {
  const file = await open(path, flags);
  try {
    return await use(file);
  } finally {
    await file.close();
  }
}

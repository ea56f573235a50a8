import { randomBytes } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { mkdir, readdir, rm, stat, utimes } from 'node:fs/promises';
import { join } from 'node:path';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';

const keptForMs = 24 * 60 * 60 * 1000;
const longestName = 120;

/** Copies of the files that were dropped on the page: a browser tells no paths, and services want one. */
export class KeptFiles {
  private readonly folder: string;

  constructor(profile: string) {
    this.folder = join(profile, 'dropped-files');
  }

  /** Streams the file to the disk and answers its path. A broken-off one leaves nothing behind. */
  async keep(name: string, content: Readable, modifiedMs = Number.NaN): Promise<string> {
    await this.removeOld();
    // Each in a folder of its own, so that the name stays what the user knows.
    const folder = join(this.folder, randomBytes(9).toString('base64url'));
    const path = join(folder, safeFileName(name));
    await mkdir(folder, { recursive: true });
    try {
      await pipeline(content, createWriteStream(path));
      // Demos are dated by it.
      if (modifiedMs) await utimes(path, modifiedMs / 1000, modifiedMs / 1000);
    } catch (error) {
      await rm(folder, { recursive: true, force: true });
      throw error;
    }
    return path;
  }

  /** By then whoever asked for a file has read it. */
  async removeOld() {
    const names = await readdir(this.folder).catch(() => []);
    for (const name of names) {
      const folder = join(this.folder, name);
      const entry = await stat(folder).catch(() => undefined);
      if (entry && Date.now() - entry.mtimeMs > keptForMs) await rm(folder, { recursive: true, force: true });
    }
  }
}

/** A name from outside as one that every system takes and that leads nowhere else. */
export function safeFileName(name: string): string {
  // oxlint-disable-next-line no-control-regex -- no system takes them
  const plain = name.replace(/[/\\:*?"<>|\u0000-\u001f]/g, '_').replace(/[. ]+$/, '');
  // All of `.dem.gz`: what a file is, its name has to go on telling.
  const [extension = ''] = /(?<=.)(?:\.\w{1,20}){1,2}$/.exec(plain) ?? [];
  const stem = plain.slice(0, plain.length - extension.length).slice(0, longestName);
  const isDevice = /^(con|prn|aux|nul|com\d|lpt\d)(\.|$)/i.test(stem + extension);
  return isDevice || !stem || stem === '.' ? `_${stem}${extension}` : stem + extension;
}

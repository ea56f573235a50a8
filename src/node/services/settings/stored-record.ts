import { readFileSync } from 'node:fs';
import { isMissingError } from '../storage/files/is-there.ts';
import { setDamagedFileAside, writeFileSafely } from '../storage/files/write-file.ts';

type Needs<T> = {
  path: string;
  log: { warn(message: string, ...details: unknown[]): void };
  /** Keys that live in memory only. */
  neverWritten?: readonly string[];
  /** Leaves out what nobody could work with, or answers the same record. */
  usable?(record: T): T;
};

type Change<T> = (record: T) => T;

function readRecord<T>(path: string): T {
  const text = readFileSync(path, 'utf8');
  if (!text.trim()) throw new Error('file is empty');
  const record = JSON.parse(text) as unknown;
  if (typeof record !== 'object' || record === null || Array.isArray(record)) throw new Error('file holds no record');
  return record as T;
}

/**
 * A record in memory with its file and a copy of it beside. Changes are visible at once and take
 * turns on the disk; those that arrive while one is being written are written together.
 */
export class StoredRecord<T extends object> {
  /** Where the record came from. */
  readonly source: 'main' | 'backup' | 'none';
  private current: T;
  /** What the file holds. */
  private stored: T;
  private unwritten: Change<T>[] = [];
  private nextWrite: Promise<void> | undefined;
  private lastWrite = Promise.resolve();
  private readonly damaged: string[] = [];
  private readonly needs: Needs<T>;

  constructor(needs: Needs<T>) {
    this.needs = needs;
    const { path } = needs;
    const main = this.read(path);
    const backup = main ? undefined : this.read(`${path}.bak`);
    this.source = main ? 'main' : backup ? 'backup' : 'none';
    this.stored = main ?? backup ?? ({} as T);
    this.current = this.stored;
  }

  get(): Readonly<T> {
    return this.current;
  }

  /** Resolves once the change would outlive a crash; rejects when it isn't kept. */
  change(change: Change<T>): Promise<void> {
    this.current = change(this.current);
    this.unwritten.push(change);
    if (!this.nextWrite) {
      this.nextWrite = this.lastWrite.then(() => this.write());
      this.lastWrite = this.nextWrite.catch(() => {});
    }
    return this.nextWrite;
  }

  /** Resolves when nothing waits for the disk any more. */
  async settled() {
    await this.lastWrite;
  }

  private read(path: string): T | undefined {
    const { log, usable = (record) => record } = this.needs;
    try {
      const found = readRecord<T>(path);
      const record = usable(found);
      if (record !== found) {
        log.warn(`Some values in ${path} make no sense and are left out`);
        this.damaged.push(path);
      }
      return record;
    } catch (error) {
      if (isMissingError(error)) return undefined;
      log.warn(`Could not read ${path}:`, error);
      this.damaged.push(path);
      return undefined;
    }
  }

  private async keepDamaged(path: string) {
    try {
      this.needs.log.warn('Kept the damaged file as', await setDamagedFileAside(path));
    } catch (error) {
      if (!isMissingError(error)) throw error;
    }
  }

  private async write() {
    const { path, log, neverWritten = [] } = this.needs;
    const next = this.current;
    this.unwritten = [];
    this.nextWrite = undefined;
    try {
      // Someone may still get something out of them.
      for (; this.damaged[0]; this.damaged.shift()) await this.keepDamaged(this.damaged[0]);
      const entries = Object.entries(next).filter(([key]) => !neverWritten.includes(key));
      const text = JSON.stringify(Object.fromEntries(entries), null, 2);
      await writeFileSafely(path, text);
      this.stored = next;
      // The same content, not the file: a copy of a file that goes bad would be bad too.
      await writeFileSafely(`${path}.bak`, text).catch((error) => log.warn(`Could not back up ${path}:`, error));
    } catch (error) {
      this.current = this.unwritten.reduce((record, change) => change(record), this.stored);
      throw error;
    }
  }
}

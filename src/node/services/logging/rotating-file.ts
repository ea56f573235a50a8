import { closeSync, constants, fstatSync, mkdirSync, openSync, renameSync, write, writeSync } from 'node:fs';
import { dirname, extname } from 'node:path';

type Options = { path: string; maxBytes: number; keptFiles: number };

/**
 * A file that starts afresh when it is full; the older ones stay beside it as `name.1.log` and so on.
 * Writes begin at once, for the last lines before a crash are the ones that matter, but nobody waits for them: a disk
 * that is busy with a recording would hold up the whole process.
 */
export class RotatingFile {
  private file: number | undefined;
  /** What is surely in the file. */
  private bytes = 0;
  /** What isn't yet. */
  private waiting: Buffer = Buffer.alloc(0);
  private isWriting = false;
  private readonly options: Options;

  constructor(options: Options) {
    this.options = options;
  }

  write(text: string) {
    this.waiting = Buffer.concat([this.waiting, Buffer.from(text)]);
    if (!this.isWriting) this.writeWaiting();
  }

  /** For the end of the process, which waits for nothing else. */
  writeRest() {
    if (!this.isWriting) return;
    try {
      // What is on its way has its place in the file: there it comes out the same twice.
      writeSync(this.open(), this.waiting, 0, this.waiting.length, this.bytes);
    } catch {
      // A full disk must not keep others from what they do at the end.
    }
  }

  private writeWaiting() {
    const { waiting } = this;
    const onWritten = (written: number) => {
      this.isWriting = false;
      this.bytes += written;
      // Lines that a full disk refuses are lost.
      this.waiting = this.waiting.subarray(written || waiting.length);
      if (this.waiting.length > 0) this.writeWaiting();
    };
    try {
      let file = this.open();
      if (this.bytes >= this.options.maxBytes) {
        this.rotate(file);
        file = this.open();
      }
      this.isWriting = true;
      write(file, waiting, 0, waiting.length, this.bytes, (_, written) => onWritten(written ?? 0));
    } catch {
      this.waiting = Buffer.alloc(0);
    }
  }

  private open(): number {
    if (this.file === undefined) {
      const { path } = this.options;
      mkdirSync(dirname(path), { recursive: true });
      // Not to append: that would take no notice of places.
      this.file = openSync(path, constants.O_WRONLY | constants.O_CREAT);
      this.bytes = fstatSync(this.file).size;
    }
    return this.file;
  }

  private rotate(file: number) {
    const { path, keptFiles } = this.options;
    closeSync(file);
    this.file = undefined;
    const ending = extname(path);
    const nameOf = (age: number) => (age === 0 ? path : `${path.slice(0, -ending.length)}.${age}${ending}`);
    for (let age = keptFiles - 1; age >= 0; age--) {
      try {
        renameSync(nameOf(age), nameOf(age + 1));
      } catch {
        // Not there yet, or open in an editor: then this one grows on.
      }
    }
  }
}

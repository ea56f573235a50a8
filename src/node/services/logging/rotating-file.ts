import { closeSync, fstatSync, mkdirSync, openSync, renameSync, writeSync } from 'node:fs';
import { dirname, extname } from 'node:path';

type Options = { path: string; maxBytes: number; keptFiles: number };

/**
 * A file that starts afresh when it is full; the older ones stay beside it as `name.1.log` and so on.
 * Writes at once: the last lines before a crash are the ones that matter.
 */
export class RotatingFile {
  private file: number | undefined;
  private bytes = 0;
  private readonly options: Options;

  constructor(options: Options) {
    this.options = options;
  }

  write(text: string) {
    const { path, maxBytes } = this.options;
    if (this.file === undefined) {
      mkdirSync(dirname(path), { recursive: true });
      this.file = openSync(path, 'a');
      this.bytes = fstatSync(this.file).size;
    }
    this.bytes += writeSync(this.file, text);
    if (this.bytes >= maxBytes) {
      this.close();
      this.rotate();
    }
  }

  close() {
    if (this.file !== undefined) closeSync(this.file);
    this.file = undefined;
  }

  private rotate() {
    const { path, keptFiles } = this.options;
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

import { closeSync, fsyncSync, openSync, readSync, writeSync } from 'node:fs';
import bzip from 'seek-bzip';

const bufferBytes = 1 << 20;

/** Unpacks as it reads: a demo is larger than what should lie in memory. */
export function unpackBzip(fromPath: string, toPath: string) {
  const input = openSync(fromPath, 'r');
  const output = openSync(toPath, 'w');
  const ahead = Buffer.allocUnsafe(bufferBytes);
  let next = 0;
  let end = 0;
  const isAtEnd = () => {
    if (next === end) {
      next = 0;
      end = readSync(input, ahead, 0, bufferBytes, null);
    }
    return end === 0;
  };
  const written = Buffer.allocUnsafe(bufferBytes);
  let used = 0;
  const flush = () => {
    for (let at = 0; at < used;) at += writeSync(output, written, at, used - at);
    used = 0;
  };
  try {
    bzip.decode(
      Object.assign(new bzip.Stream(), {
        readByte() {
          if (isAtEnd()) throw new Error('The compressed demo ends too early');
          return ahead[next++]!;
        },
        eof: isAtEnd,
      }),
      Object.assign(new bzip.Stream(), {
        writeByte(byte: number) {
          written[used++] = byte;
          if (used === bufferBytes) flush();
        },
      }),
      true,
    );
    flush();
    fsyncSync(output);
  } finally {
    closeSync(input);
    closeSync(output);
  }
}

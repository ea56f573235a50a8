import { open } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { copyBlockBytes } from '../tuning.ts';

/** Asked again and again: null for full speed. */
export type BytePace = { readonly bytesPerSecond: number | null };

/** Gives a function that is told of every write and resolves when the next one may begin. */
export function createByteLimiter(pace: BytePace) {
  let beganAt = performance.now();
  let bytes = 0;
  return async function written(count: number) {
    bytes += count;
    for (;;) {
      const rate = pace.bytesPerSecond;
      if (!rate) {
        beganAt = performance.now();
        bytes = 0;
        return;
      }
      const leftMs = beganAt + (bytes / rate) * 1000 - performance.now();
      if (leftMs <= 0) return;
      // The game may close at any time.
      await wait(Math.min(leftMs, 1000));
    }
  };
}

/** Copies a file to a path that must be free. Once this resolves, the copy outlives a power cut. */
export async function pacedCopyFile(source: string, destination: string, pace: BytePace) {
  const written = createByteLimiter(pace);
  await using from = await open(source);
  await using to = await open(destination, 'wx');
  const block = Buffer.allocUnsafe(copyBlockBytes);
  for (;;) {
    const { bytesRead } = await from.read(block, 0, block.length);
    if (bytesRead === 0) break;
    for (let at = 0; at < bytesRead;) at += (await to.write(block, at, bytesRead - at)).bytesWritten;
    await written(bytesRead);
  }
  await to.sync();
}

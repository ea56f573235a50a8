/*
 * Fetches a demo over HTTP into a part file, checks its first bytes and only then puts it under
 * its final name, so a file with that name counts as whole. A file that is there already saves the
 * request. A failed request or transfer comes out as a DemoJobError, permanent for 404 and 410 and
 * retryable otherwise, while an abort is rethrown as the signal's own reason.
 */
import { createWriteStream } from 'node:fs';
import { mkdir, open, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import { Readable, Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { ReadableStream } from 'node:stream/web';
import { messageOf } from '../../../../shared/error-message.ts';
import { isThere } from '../../storage/files/is-there.ts';
import { replaceFile } from '../../storage/files/write-file.ts';
import { DemoJobError } from './demo-job-error.ts';

/** Answers where the demo lies, which is there already when an earlier run got it whole. */
export async function downloadDemo(
  url: string,
  target: string,
  onProgress: (share: number) => void,
  signal: AbortSignal,
): Promise<string> {
  if (await isThere(target)) return target;
  // Only the URL's path is looked at, so a query doesn't hide the ending: `/a.dem.bz2?x=1` with
  // the target `/d/a.dem` gives `/d/a.dem.bz2`.
  const path = new URL(url).pathname.toLowerCase().endsWith('.bz2') ? `${target}.bz2` : target;
  if (await isThere(path)) return path;
  await mkdir(dirname(path), { recursive: true });

  const response = await fetch(url, { signal }).catch((error: unknown) => {
    // An abort rejects the fetch too, and must not pass for a failed connection.
    signal.throwIfAborted();
    throw new DemoJobError('retryable', `Couldn't connect to download the demo (${messageOf(error)})`);
  });
  const { status, ok, body, headers } = response;
  if (!ok || !body) {
    await body?.cancel();
    if (status === 404 || status === 410) {
      throw new DemoJobError('permanent', `Demo is no longer available (HTTP ${status})`);
    }
    const what = status === 403 ? 'Download link expired' : 'Demo download failed';
    throw new DemoJobError('retryable', `${what} (HTTP ${status})`);
  }

  // A missing header gives 0 and an unreadable one NaN. Both are falsy, so no progress is reported
  // then.
  const length = Number(headers.get('content-length'));
  let received = 0;
  const count = new Transform({
    transform(chunk: Buffer, _, done) {
      received += chunk.length;
      if (length) onProgress(Math.min(1, received / length));
      done(null, chunk);
    },
  });
  const partPath = `${path}.part`;
  try {
    await pipeline(Readable.fromWeb(body as ReadableStream), count, createWriteStream(partPath, { flush: true }), {
      signal,
    });
    if (!(await isDemo(partPath))) {
      throw new DemoJobError('retryable', 'Demo download failed (what came is no demo)');
    }
    await replaceFile(partPath, path);
  } catch (error) {
    // Whatever went wrong, no part file stays behind; force accepts that there may be none yet.
    await rm(partPath, { force: true });
    signal.throwIfAborted();
    if (error instanceof DemoJobError) throw error;
    throw new DemoJobError('retryable', `Demo download cut off (${messageOf(error)})`);
  }
  return path;
}

/** Hotels and the like answer with a page of their own. Kept, it would stand in the way of the demo for good. */
async function isDemo(path: string): Promise<boolean> {
  await using file = await open(path);
  // Only the bytes that were read are compared, so an empty or very short file fails the test
  // instead of matching padding.
  const { buffer, bytesRead } = await file.read(Buffer.alloc(8), 0, 8, 0);
  return /^(PBDEMS2|BZh)/.test(buffer.toString('latin1', 0, bytesRead));
}

/*
 * Answers requests for the files of a built web page from one folder on disk. The URL's decoded
 * path is joined to the folder, tested to lie below it and looked up with `stat`; only then is the
 * file streamed out with its type, length and cache rule.
 */
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { extname, join, sep } from 'node:path';
import { Readable } from 'node:stream';
import type { MediaHandler } from './shell/desktop-shell.ts';

const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
  '.map': 'application/json',
};

/** Serves the built window: only files inside its folder. */
export function serveWindowFiles(folder: string): MediaHandler {
  return async (request) => {
    const path = decodeURIComponent(new URL(request.url).pathname);
    const file = join(folder, path === '/' ? 'index.html' : path);
    // `join` resolves `..`, so the prefix test sees the final path; with `sep`, a sibling
    // `window-old` cannot pass for `window`. An empty file has size 0 and is still served.
    const size = file.startsWith(folder + sep)
      ? await stat(file).then(
          (found) => (found.isFile() ? found.size : -1),
          () => -1,
        )
      : -1;
    if (size < 0) return new Response(null, { status: 404 });
    // Names of built assets carry a hash of their content.
    const cache = path.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache';
    return new Response(Readable.toWeb(createReadStream(file)) as ReadableStream, {
      headers: {
        'content-type': types[extname(file)] ?? 'application/octet-stream',
        'content-length': String(size),
        'cache-control': cache,
      },
    });
  };
}

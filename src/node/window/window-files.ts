/*
 * Answers GET and HEAD requests for the built page from one folder and sends a content security
 * policy along with each file found. A request passes from the method check through `pathOf` to
 * the folder test and `fileSize`; a step that yields `undefined` ends in a 404.
 */
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { extname, join, sep } from 'node:path';
import { Readable } from 'node:stream';
import type { MediaHandler } from '../shell/desktop-shell.ts';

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

/**
 * Shared by the image, media and connect rules below, so a further scheme added here opens in all
 * three.
 */
const media = 'file-stream: team-stream:';
/**
 * Any port of this computer; `https:` and `wss:` in the same rule do not cover these plain
 * addresses.
 */
const thisMachine = 'http://127.0.0.1:* ws://127.0.0.1:*';

/** Only our own scripts run. Avatars come from outside, live rooms are joined from the page. */
const contentSecurityPolicy = [
  "default-src 'none'",
  "script-src 'self' 'wasm-unsafe-eval'",
  "worker-src 'self' blob:",
  "style-src 'self' 'unsafe-inline'",
  "font-src 'self'",
  `img-src 'self' data: blob: https: ${media}`,
  `media-src 'self' data: blob: ${media}`,
  `connect-src 'self' data: blob: https: wss: ${thisMachine} ${media}`,
  "base-uri 'none'",
  "form-action 'none'",
  "frame-ancestors 'none'",
].join('; ');

/** Serves the built window: only files inside its folder. */
export function serveWindowFiles(folder: string): MediaHandler {
  return async (request) => {
    if (request.method !== 'GET' && request.method !== 'HEAD') return new Response(null, { status: 405 });
    const path = pathOf(request.url);
    const file = path && join(folder, path === '/' ? 'index.html' : path);
    // Runs on the decoded path: `/..%2Fx` is still one segment to the URL parser, but `join` then
    // climbs out of the folder and the prefix no longer fits. `folder` must be normalized and have
    // no separator at its end, or nothing matches.
    const size = file?.startsWith(folder + sep) ? await fileSize(file) : undefined;
    // Compared with `undefined` because an empty file has size 0.
    if (!file || size === undefined) return new Response(null, { status: 404 });
    // Names of built assets carry a hash of their content.
    const cache = path.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache';
    // HEAD gets the same headers without the file being opened.
    const body = request.method === 'HEAD' ? null : (Readable.toWeb(createReadStream(file)) as ReadableStream);
    return new Response(body, {
      headers: {
        'content-type': types[extname(file)] ?? 'application/octet-stream',
        'content-length': String(size),
        'cache-control': cache,
        'content-security-policy': contentSecurityPolicy,
      },
    });
  };
}

function pathOf(url: string) {
  // A broken escape such as `%` alone makes `decodeURIComponent` throw.
  try {
    return decodeURIComponent(new URL(url).pathname);
  } catch {
    return undefined;
  }
}

const fileSize = (file: string) =>
  stat(file).then(
    (found) => (found.isFile() ? found.size : undefined),
    () => undefined,
  );

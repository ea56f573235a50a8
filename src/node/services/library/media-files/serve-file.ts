import { type FileHandle, open, realpath } from 'node:fs/promises';
import { extname } from 'node:path';
import { Readable } from 'node:stream';
import { isWithinFolder } from '../../storage/files/compare-paths.ts';
import { parseRangeHeader } from './parse-range.ts';

const readBytes = 256 * 1024;

/** Browsers look into what they play, but pictures have to be called by their name. */
const types: Record<string, string> = {
  '.mkv': 'audio/x-matroska',
  '.mka': 'audio/x-matroska',
  '.webp': 'image/webp',
  '.jpg': 'image/jpeg',
  '.png': 'image/png',
};

export const notFound = () => new Response('Not found', { status: 404 });

/** Answers a request with a file, or the part of it that is asked for. Links must not lead out of the folders. */
export async function serveFile(request: Request, path: string, folders: readonly string[]): Promise<Response> {
  const isHead = request.method === 'HEAD';
  if (request.method !== 'GET' && !isHead) return new Response('Method not allowed', { status: 405 });
  const realPath = await pathWithin(path, folders);
  const opened = realPath && (await openFile(realPath));
  if (!opened) return notFound();

  const { file, size } = opened;
  const headers = new Headers({ 'accept-ranges': 'bytes', 'cache-control': 'no-store' });
  const asked = request.headers.get('range');
  const range = asked === null ? { start: 0, end: size - 1 } : parseRangeHeader(asked, size);
  if (!range) {
    await file.close();
    headers.set('content-range', `bytes */${size}`);
    return new Response('Range Not Satisfiable', { status: 416, headers });
  }
  const { start, end } = range;
  headers.set('content-type', types[extname(realPath).toLowerCase()] ?? 'video/mp4');
  headers.set('content-length', String(end - start + 1));
  if (asked !== null) headers.set('content-range', `bytes ${start}-${end}/${size}`);
  const status = asked === null ? 200 : 206;
  if (isHead || size === 0) {
    await file.close();
    return new Response(null, { status, headers });
  }
  const bytes = file.createReadStream({ start, end, highWaterMark: readBytes });
  // Without this the whole file would wait in memory for a paused player.
  const body = Readable.toWeb(bytes, { strategy: { highWaterMark: 1 } });
  return new Response(body as ReadableStream, { status, headers });
}

async function pathWithin(path: string, folders: readonly string[]): Promise<string | undefined> {
  // By its name first: already to look at a path on a stranger's server would sign the user in there.
  const folder = folders.find((one) => isWithinFolder(path, one));
  if (folder === undefined) return undefined;
  try {
    const [realPath, realFolder] = await Promise.all([realpath(path), realpath(folder)]);
    return isWithinFolder(realPath, realFolder) ? realPath : undefined;
  } catch {
    return undefined;
  }
}

async function openFile(path: string): Promise<{ file: FileHandle; size: number } | undefined> {
  const file = await open(path).catch(() => undefined);
  const found = await file?.stat().catch(() => undefined);
  if (file && found?.isFile()) return { file, size: found.size };
  await file?.close();
  return undefined;
}

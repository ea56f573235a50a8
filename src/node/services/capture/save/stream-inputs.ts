import { open, readFile, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { AppLog } from '../../logging/app-log.ts';
import { initName, parseChunkName, pictureStream, soundStream, type Stream } from '../recording/clip-name.ts';
import { mostOpenFiles } from '../tuning.ts';
import type { ChunkSnapshot } from './chunk-snapshot.ts';
import { type BytePace, createByteLimiter } from './paced-copy.ts';
import { temporaryFileFor } from './temporary-files.ts';
import type { VideoInput } from './write-video.ts';

/** One stream of the recording: its initialisation segment and its chunks, in order. */
type StreamFiles = { stream: Stream; init: string | null; chunks: string[] };

type Needs = {
  log: AppLog;
  pace: BytePace;
  /** 0 to 100. */
  onCopied(stream: Stream, percent: number): void;
  /** Files to delete once the save is over. */
  temporary: string[];
};

const nameOf = { 0: 'video', 1: 'audio' } as const satisfies Record<Stream, string>;

/** What the video tool has to read, the picture first. A stream that can't be read has no input. */
export async function prepareInputs(
  snapshot: ChunkSnapshot,
  clipFolder: string,
  audioOnly: boolean,
  needs: Needs,
): Promise<VideoInput[]> {
  const streams = audioOnly ? [soundStream] : [pictureStream, soundStream];
  const files = inStep(streams.map((stream) => filesOf(snapshot, clipFolder, stream)));
  if (!snapshot.dir) needs.log.info('Concatenating chunks...');
  const written = createByteLimiter(needs.pace);
  let openFiles = 0;
  const inputs = await Promise.all(
    // In a long match the sound is joined: it is the smaller one.
    files.map((one) => {
      const { length } = one.chunks;
      if (!snapshot.dir || openFiles + length > mostOpenFiles) return joinChunks(one, needs, written);
      openFiles += length;
      return listChunks(one, snapshot.dir);
    }),
  );
  return inputs.flat();
}

function filesOf({ dir, chunks, inits }: ChunkSnapshot, clipFolder: string, stream: Stream): StreamFiles {
  const pinnedInit = inits[nameOf[stream]];
  return {
    stream,
    init: dir ? pinnedInit : join(clipFolder, initName(stream)),
    chunks: chunks.filter((path) => parseChunkName(basename(path))?.stream === stream),
  };
}

/** The sound of a lost first picture would shift everything after it. */
function inStep(files: StreamFiles[]): StreamFiles[] {
  const picture = files.find(({ stream, init }) => stream === pictureStream && init);
  const first = picture?.chunks[0] && parseChunkName(basename(picture.chunks[0]));
  if (!first) return files;
  return files.map((one) => ({
    ...one,
    chunks: one.chunks.filter((path) => (parseChunkName(basename(path))?.number ?? 0) >= first.number),
  }));
}

/** The video tool reads quoted paths as they stand; only the quote itself needs care. */
const quoted = (path: string) => `'${path.replaceAll("'", String.raw`'\''`)}'`;

async function listChunks({ stream, init, chunks }: StreamFiles, dir: string): Promise<VideoInput[]> {
  if (!init || chunks.length === 0) return [];
  const list = join(dir, `stream${stream}.concat.txt`);
  await writeFile(list, `${[init, ...chunks].map(quoted).join('\n')}\n`);
  return [['-f', 'mp4', '-i', `concatf:file:${list}`]];
}

/** Copies the chunks into one file: Steam may delete them while this runs. */
async function joinChunks(
  { stream, init, chunks }: StreamFiles,
  { log, temporary, onCopied }: Needs,
  written: (bytes: number) => Promise<void>,
): Promise<VideoInput[]> {
  const kind = nameOf[stream];
  if (!init) return [];
  log.info(`Copying ${kind} init file...`);
  const start = await readFile(init).catch((error: Error) => {
    log.warn(`Failed to read ${basename(init)}, ${kind} stream unusable: ${error.message}`);
  });
  if (!start) return [];
  const path = temporaryFileFor(kind);
  temporary.push(path);
  await using file = await open(path, 'wx');
  await file.appendFile(start);
  log.info(`Found ${chunks.length} ${kind} chunks to process`);
  let copied = 0;
  for (const [i, chunk] of chunks.entries()) {
    const content = await readFile(chunk).catch((error: Error) => {
      log.warn(`Skipping unreadable ${kind} chunk ${basename(chunk)}: ${error.message}`);
    });
    if (content) {
      await file.appendFile(content);
      await written(content.length);
      copied++;
    }
    onCopied(stream, Math.min(99.9, (i / chunks.length) * 100));
  }
  return copied > 0 ? [['-i', path]] : [];
}

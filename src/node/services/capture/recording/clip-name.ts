/** Counter-Strike 2 at Steam. */
export const gameAppId = 730;

export type ClipName = {
  /** In the background, or by hand. */
  kind: 'bg' | 'fg';
  appId: number;
  /** The start in the name, in wall-clock ms: once read as UTC, once as local time. */
  utcMs: number;
  localMs: number;
};

/** Reads the name of a clip folder, such as `bg_730_20260131_180000`. */
export function parseClipName(name: string): ClipName | undefined {
  const parts = /^(bg|fg)_(\d+)_(\d{4})(\d\d)(\d\d)_(\d\d)(\d\d)(\d\d)$/.exec(name);
  if (!parts) return undefined;
  const [year, month, ...rest] = parts.slice(3).map(Number) as [number, number, number, number, number, number];
  return {
    kind: parts[1] as ClipName['kind'],
    appId: Number(parts[2]),
    utcMs: Date.UTC(year, month - 1, ...rest),
    localMs: new Date(year, month - 1, ...rest).getTime(),
  };
}

export type Stream = 0 | 1;
/** Streams of a recording, as its files number them. */
export const pictureStream: Stream = 0;
export const soundStream: Stream = 1;

export type ChunkName = { stream: Stream; number: number };

export const initName = (stream: Stream) => `init-stream${stream}.m4s`;

export const chunkName = (stream: Stream, number: number) =>
  `chunk-stream${stream}-${String(number).padStart(5, '0')}.m4s`;

/** Chunks that Steam still writes end in `.tmp` and are no chunks yet. */
export function parseChunkName(name: string): ChunkName | undefined {
  const parts = /^chunk-stream([01])-(\d+)\.m4s$/.exec(name);
  return parts ? { stream: Number(parts[1]) as Stream, number: Number(parts[2]) } : undefined;
}

/** The chunks among the files of a folder, sorted by stream, then by number. */
export const chunksAmong = (files: readonly string[]): (ChunkName & { name: string })[] =>
  files
    .flatMap((name) => {
      const chunk = parseChunkName(name);
      return chunk ? [{ ...chunk, name }] : [];
    })
    .toSorted((a, b) => a.stream - b.stream || a.number - b.number);

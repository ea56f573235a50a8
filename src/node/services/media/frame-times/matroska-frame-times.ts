import { closeSync, openSync } from 'node:fs';
import { FileWindow } from './file-window.ts';

const ids = {
  ebml: 0x1a45dfa3,
  segment: 0x18538067,
  info: 0x1549a966,
  timecodeScale: 0x2ad7b1,
  tracks: 0x1654ae6b,
  trackEntry: 0xae,
  trackNumber: 0xd7,
  trackType: 0x83,
  cluster: 0x1f43b675,
  timecode: 0xe7,
  simpleBlock: 0xa3,
  blockGroup: 0xa0,
  block: 0xa1,
};

const longestId = 4;
const videoTrackType = 1;

type Element = {
  id: number;
  start: number;
  /** Infinity when the file doesn't tell. */
  end: number;
};

/**
 * When each frame of a Matroska video shows, in ms, rising. Reads the blocks' headers only. Null when
 * there is no video or the file is none of its kind; a file that was cut off gives what it has.
 */
export function readFrameTimes(path: string): Int32Array | null {
  try {
    const file = openSync(path, 'r');
    try {
      return frameTimesIn(new FileWindow(file));
    } finally {
      closeSync(file);
    }
  } catch {
    return null;
  }
}

function frameTimesIn(file: FileWindow): Int32Array | null {
  const head = elementAt(file, 0);
  const segment = head.id === ids.ebml && head.end < file.size ? elementAt(file, head.end) : undefined;
  if (segment?.id !== ids.segment) return null;

  const end = Math.min(segment.end, file.size);
  const times: number[] = [];
  let msPerUnit = 1;
  let videoTrack: number | undefined;
  let clusterTime = 0;
  for (let position = segment.start; position < end;) {
    const element = elementAt(file, position);
    position = element.end;
    // Clusters and block groups are walked through as if their content stood in the segment itself:
    // so it doesn't matter whether a cluster tells where it ends.
    if (element.id === ids.cluster) {
      if (videoTrack === undefined) return null;
      position = element.start;
      continue;
    }
    if (element.end === Infinity) return null;
    // Cut off here, or filled up with zeros by a power cut.
    if (element.end > end || element.id === 0) break;

    if (element.id === ids.simpleBlock || element.id === ids.block) {
      const track = numberAt(file, element.start);
      if (track.value !== videoTrack) continue;
      const offset = (file.numberAt(track.end, 2) << 16) >> 16;
      times.push(clusterTime + offset);
    } else if (element.id === ids.blockGroup) position = element.start;
    else if (element.id === ids.timecode) clusterTime = valueOf(file, element);
    else if (element.id === ids.info) {
      const scale = childrenOf(file, element).find(({ id }) => id === ids.timecodeScale);
      if (scale) msPerUnit = valueOf(file, scale) / 1e6;
    } else if (element.id === ids.tracks) {
      videoTrack = findVideoTrack(file, element);
      if (videoTrack === undefined) return null;
    }
  }
  // Frames are stored in the order of decoding.
  return times.length ? Int32Array.from(times, (time) => Math.round(time * msPerUnit)).sort() : null;
}

function findVideoTrack(file: FileWindow, tracks: Element): number | undefined {
  for (const track of childrenOf(file, tracks)) {
    if (track.id !== ids.trackEntry) continue;
    const fields = childrenOf(file, track);
    const type = fields.find(({ id }) => id === ids.trackType);
    const number = fields.find(({ id }) => id === ids.trackNumber);
    if (type && number && valueOf(file, type) === videoTrackType) return valueOf(file, number);
  }
  return undefined;
}

function childrenOf(file: FileWindow, parent: Element): Element[] {
  const children: Element[] = [];
  for (let position = parent.start; position < parent.end; position = children.at(-1)!.end) {
    children.push(elementAt(file, position));
  }
  return children;
}

const valueOf = (file: FileWindow, { start, end }: Element) => file.numberAt(start, end - start);

function elementAt(file: FileWindow, position: number): Element {
  const idLength = Math.clz32(file.byteAt(position)) - 23;
  if (idLength > longestId) return { id: 0, start: position, end: file.size };
  const { value: size, end: start } = numberAt(file, position + idLength);
  return { id: file.numberAt(position, idLength), start, end: start + size };
}

/** Numbers whose first byte tells their length by its leading zeros; all ones mean "unknown". */
function numberAt(file: FileWindow, position: number) {
  const first = file.byteAt(position);
  const length = Math.clz32(first) - 23;
  const mask = 0xff >> length;
  const value = (first & mask) * 256 ** (length - 1) + file.numberAt(position + 1, length - 1);
  return { value: value >= 2 ** (7 * length) - 1 ? Infinity : value, end: position + length };
}

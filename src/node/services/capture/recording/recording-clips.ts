import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { type ClipClock, pictureNumbers, readClipClock } from './clip-clock.ts';
import { gameAppId, parseClipName } from './clip-name.ts';

/** One clip folder and the stretch of time that its chunks cover. Times in seconds of the wall clock. */
export type RecordingClip = {
  dir: string;
  name: string;
  appId: number;
  startEpochS: number;
  clock: ClipClock;
  chunkSeconds: number;
  /** Picture chunks that are still there, rising. */
  chunkNumbers: number[];
  coverStartS: number;
  coverEndS: number;
};

/** Steam's recordings of one game under a recording root, by start. What can't be read is left out. */
export async function listRecordingClips(recordingRoot: string, appId = gameAppId): Promise<RecordingClip[]> {
  const videoFolder = join(recordingRoot, 'video');
  const names = await readdir(videoFolder).catch(() => []);
  const clips = await Promise.all(
    names.filter((name) => parseClipName(name)?.appId === appId).map((name) => readClip(videoFolder, name, appId)),
  );
  return clips.flat().toSorted((a, b) => a.startEpochS - b.startEpochS);
}

async function readClip(videoFolder: string, name: string, appId: number): Promise<RecordingClip[]> {
  const dir = join(videoFolder, name);
  const chunkNumbers = pictureNumbers(await readdir(dir).catch(() => []));
  const clock = await readClipClock(dir, chunkNumbers);
  const [first, last] = [chunkNumbers[0], chunkNumbers.at(-1)];
  if (!clock || first === undefined || last === undefined) return [];
  const startEpochS = clock.startEpochMs / 1000;
  const chunkSeconds = clock.chunkMs / 1000;
  const coverStartS = startEpochS + (first - 1) * chunkSeconds;
  const coverEndS = startEpochS + last * chunkSeconds;
  return [{ dir, name, appId, startEpochS, clock, chunkSeconds, chunkNumbers, coverStartS, coverEndS }];
}

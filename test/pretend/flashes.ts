import { oneThread, runFfmpeg } from './recording.ts';

/** Starts of the stretches in which a level is high. */
function risesMs(levels: ArrayLike<number>, perSecond: number, isHigh: (level: number) => boolean): number[] {
  const rises: number[] = [];
  // A tone crosses zero all the time: it ends only after 50 ms of silence.
  let lastHigh = Number.NEGATIVE_INFINITY;
  for (let i = 0; i < levels.length; i++) {
    if (!isHigh(levels[i] as number)) continue;
    if (i - lastHigh > perSecond / 20) rises.push((i / perSecond) * 1000);
    lastHigh = i;
  }
  return rises;
}

/** When the picture of a video flashes and when its sound beeps: in a sound copy of a recording, together. */
export async function findFlashes(video: string) {
  // One pixel a frame; `aresample` fills in what a late start of the sound leaves out.
  const pixels = [...oneThread, '-i', video, '-vf', 'scale=1:1:flags=area,format=gray,fps=100', '-f', 'rawvideo', '-'];
  const samples = ['-i', video, '-af', 'aresample=8000:async=1:first_pts=0', '-ac', '1', '-f', 's16le', '-'];
  const [brightness, sound] = await Promise.all([runFfmpeg(pixels), runFfmpeg(samples)]);
  const waves = new Int16Array(sound.buffer.slice(sound.byteOffset, sound.byteOffset + sound.length));
  return {
    flashesMs: risesMs(brightness, 100, (level) => level > 220),
    beepsMs: risesMs(waves, 8000, (level) => Math.abs(level) > 5000),
  };
}

// Saves a match of 30 minutes in 1080p60 from Steam's recording, side by side with the bare video tool and a plain copy.
import { spawnSync } from 'node:child_process';
import {
  closeSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
  writeSync,
} from 'node:fs';
import { join } from 'node:path';
import { createAppEvents } from '../../src/node/app-events.ts';
import { clipsCovering } from '../../src/node/services/capture/recording/covering-clips.ts';
import { listRecordingClips } from '../../src/node/services/capture/recording/recording-clips.ts';
import { createAppLog } from '../../src/node/services/logging/app-log.ts';
import { createMatchSaver } from '../pretend/match-saver.ts';
import { ffmpegProgram, writeRecording } from '../pretend/recording.ts';
import { figure, median } from './figure.ts';

const minutes = 30;
const rounds = 3;
const startMs = Date.UTC(2026, 0, 31, 18);
const end = startMs + minutes * 60_000;

// Beside the checkout: the system's temporary folder may live in memory.
const checkout = join(import.meta.dirname, '../../tmp');
mkdirSync(checkout, { recursive: true });
const folder = mkdtempSync(join(checkout, 'bench-save-'));
// Runs also when a measure throws. An exit handler can't wait for promises, hence the synchronous
// removal.
process.on('exit', () => rmSync(folder, { recursive: true, force: true }));
const root = join(folder, 'rec');
const library = join(folder, 'library');
const size = { size: '1920x1080', framesPerSecond: 60, loopSeconds: 30 } as const;
/**
 * The folder of the written clip, from which `chunks` reads. The recording spans exactly the time
 * from startMs to `end`.
 */
const clip = await writeRecording(root, minutes * 60, { startMs, ...size });

const log = createAppLog({ now: Date.now, lowest: 'error', sinks: [({ text }) => console.error(text)] });
const appEvents = createAppEvents();
const saver = createMatchSaver(folder, {
  log,
  appEvents,
  // The search reads the clips from the disk at each save, so it is part of the measured time.
  findRecording: async ({ gameStartTime, gameEndTime }) =>
    clipsCovering(await listRecordingClips(root), gameStartTime, gameEndTime).map(({ dir }) => dir),
});

/** Seconds until the match is in the library. */
async function save() {
  const eventsPath = join(folder, 'events.json');
  writeFileSync(eventsPath, '{"events":[]}');
  const match = { gameStartTime: startMs, gameEndTime: end, map: 'de_mirage', gameMode: 'competitive' } as const;
  const score = { ctScore: 13, tScore: 9, playerTeam: 'CT', playerSteamId: null } as const;
  const beganAt = performance.now();
  // Listens before the save begins, so the event can't slip by.
  const saved = new Promise((resolve) => appEvents.once('matchSaved', resolve));
  const outcome = saver.save({ ...match, ...score }, eventsPath);
  // The clock stops at whichever comes first. A save that fails may send no event, and then its
  // outcome ends the waiting.
  await Promise.race([saved, outcome]);
  const seconds = (performance.now() - beganAt) / 1000;
  // Awaited outside the measured time, but before returning: the loop below removes the library
  // next, and the save must not still be working in it.
  if (!(await outcome).ok) throw new Error('The match was not saved');
  return seconds;
}

const chunks = (stream: number) => {
  const names = readdirSync(clip).filter((name) => name.startsWith(`chunk-stream${stream}-`) && name.endsWith('.m4s'));
  // The init segment has to come first, as the chunks can't be read without it. Folder listings
  // promise no order, so the names are sorted; that is an order by text, not by number.
  return [`init-stream${stream}.m4s`, ...names.toSorted()].map((name) => join(clip, name));
};

function bareFfmpeg() {
  const inputs = [0, 1].flatMap((stream) => {
    const list = join(folder, `${stream}.txt`);
    writeFileSync(
      list,
      chunks(stream)
        .map((path) => `'${path}'\n`)
        .join(''),
    );
    // `concatf` joins the files named in the list byte by byte, so ffmpeg sees one continuous MP4
    // per stream. The lists are written before the clock starts.
    return ['-f', 'mp4', '-i', `concatf:file:${list}`];
  });
  const beganAt = performance.now();
  // Both streams are copied without encoding. There is no `-y`, so ffmpeg would refuse an existing
  // `bare.mkv`; the loop below gives it a new folder each time.
  const args = ['-v', 'error', '-nostdin', ...inputs, '-c', 'copy', join(library, 'bare.mkv')];
  if (spawnSync(ffmpegProgram, args, { stdio: 'inherit' }).status !== 0) throw new Error('ffmpeg failed');
  return (performance.now() - beganAt) / 1000;
}

function plainCopy() {
  const beganAt = performance.now();
  const file = openSync(join(library, 'copy'), 'w');
  // One chunk at a time is held in memory. The streams simply follow each other, so the result has
  // the right bytes but isn't a playable file.
  for (const path of [...chunks(0), ...chunks(1)]) writeSync(file, readFileSync(path));
  closeSync(file);
  return (performance.now() - beganAt) / 1000;
}

const measures = { save, ffmpeg: bareFfmpeg, copy: plainCopy };
type Measure = keyof typeof measures;
const seconds: Record<Measure, number[]> = { save: [], ffmpeg: [], copy: [] };
const order = Object.keys(measures) as Measure[];
// Three rounds with three measures put each one in first, second and third place once: save,
// ffmpeg, copy; then ffmpeg, copy, save; then copy, save, ffmpeg.
for (let round = 0; round < rounds; round++) {
  for (const name of order) {
    mkdirSync(library, { recursive: true });
    // `save` answers with a promise and the other two with a number; `await` takes both.
    seconds[name].push(await measures[name]());
    rmSync(library, { recursive: true });
  }
  // Whoever comes later finds more files in memory, and a busier disk.
  order.push(order.shift() as Measure);
}
/**
 * Both figures are set against ffmpeg, so the plain copy shows how much of its time is mere
 * reading and writing.
 */
const against = median(seconds.ffmpeg);
figure({
  name: `save a match of ${minutes} minutes, against bare ffmpeg`,
  value: median(seconds.save),
  unit: 's',
  against,
});
figure({ name: 'the same bytes copied plainly', value: median(seconds.copy), unit: 's', against });

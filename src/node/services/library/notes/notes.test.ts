/*
 * Tests Notes against a real sidecar and picture folder in a temporary library, with a clock that
 * stands still unless a test moves it. Most tests save through the helper, then compare what
 * getOnce lists with what the JSON file and the picture folder hold. The tables at the end check
 * pins and picture names on their own.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import type { Note, UtilitySnapshot } from '../../../../shared/records/note.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import { EventDataLoader } from '../sidecar/event-data-loader.ts';
import { isNotePictureName } from './note-pictures.ts';
import { validateNotePin } from './note-pin.ts';
import { Notes } from './notes.ts';

const startMs = 1_790_000_000_000;
const lineup: UtilitySnapshot = {
  v: 1,
  kind: 'utility',
  map: 'de_mirage',
  round: 1,
  tick: 640,
  grenade: 'flash',
  landing: { x: 1, y: 2, z: 300 },
  origin: { x: 5, y: 6, z: 0 },
};
/**
 * Event times are in milliseconds since the epoch, while notes count seconds into the video; both
 * start at startMs here.
 */
const at = (seconds: number) => ({ timestamp: startMs + seconds * 1000, round: 1 });
/**
 * Bob's kill is nearer to a note at 12 s than Zoë's, so it would show up if kills of others
 * weren't dropped.
 */
const events: MatchEvent[] = [
  { type: 'roundStart', ...at(0), playerTeam: 'T', ctScore: 0, tScore: 0 },
  { type: 'kill', ...at(10), playerName: 'Zoë', weapon: 'awp', isHeadshot: true, roundKillCount: 1 },
  { type: 'kill', ...at(11), playerName: 'Bob', weapon: 'ak47', isHeadshot: true, roundKillCount: 1 },
  { type: 'bombPlant', ...at(12.34) },
  { type: 'roundEnd', ...at(40), winTeam: 'T', ctScore: 0, tScore: 1 },
];

let library: string;
let videoSrc: string;
let now = startMs;
let notes: Notes;
beforeEach(async () => {
  library = await mkdtemp(join(tmpdir(), 'tolvanex-notes-'));
  videoSrc = `file://${join(library, 'match.mkv')}`;
  // One test moves the clock, so it is set back for each.
  now = startMs;
  const log = { debug() {}, info() {}, warn() {}, error() {} };
  notes = new Notes({
    isOurs: (path) => path.startsWith(library),
    eventData: new EventDataLoader({ log }),
    // The label tells which x was asked for and whether the point counted as in the air.
    calloutsOf: () => ({ labelAt: (x, _y, _z, inTheAir) => `${inTheAir ? 'above' : 'at'} ${x}` }),
    onChanged() {},
    now: () => now,
    log,
  });
  await writeSidecar({ events, videoStartTime: startMs, matchContext: { povPlayerName: 'Zoë' } });
});
afterEach(() => rm(library, { recursive: true }));

const writeSidecar = (sidecar: Sidecar) =>
  writeFile(join(library, 'match.json'), JSON.stringify({ schemaVersion: 2, ...sidecar }));
/**
 * Reads the file itself, so deleted notes and replies that getOnce hides are seen too.
 */
const stored = async () => (JSON.parse(await readFile(join(library, 'match.json'), 'utf8')) as Sidecar).notes ?? [];
const bytes = (text: string) => new TextEncoder().encode(text);
const pictures = () => readdir(join(library, 'match.notes'));

/**
 * Throws the error text of a failed save, so that tests can expect a rejection. The returned
 * reference has no id, so later calls find the note by createdAt alone.
 */
async function save(note: Partial<Parameters<Notes['save']>[0]> = {}) {
  const saved = await notes.save({ videoSrc, timestamp: 12, content: 'text', ...note });
  if (!saved.success) throw new Error(saved.error);
  return { videoSrc, createdAt: saved.createdAt };
}

test('a lineup is listed with its places, its round and what happened around it', async () => {
  // The image name must not survive: save drops such names from a snapshot and sets its own only
  // when it gets image bytes.
  await save({ snapshot: { ...lineup, image: '../../secret.webp' } });
  expect(await notes.getOnce(videoSrc)).toMatchObject([
    {
      snapshot: { place: 'above 1', throwFrom: 'at 5' },
      snapshotImagePath: undefined,
      round: 1,
      roundScore: { ct: 0, t: 0, playerTeam: 'T' },
      roundOutcome: 'win',
      nearbyEvents: [
        { type: 'bombPlant', offsetSeconds: 0.3 },
        { type: 'kill', offsetSeconds: -2, playerName: 'Zoë', weapon: 'awp', isHeadshot: true },
      ],
    },
  ]);
});

test('notes of one moment stay apart, and a deleted one leaves its record but no picture', async () => {
  const first = await save({ snapshot: lineup, image: bytes('1'), thumb: bytes('small') });
  const second = await save({ content: 'second' });
  // The clock stands still, so the second note would get the same createdAt and is moved on by 1
  // ms.
  expect(second.createdAt).toBe(first.createdAt + 1);
  await notes.saveEyes(first, { image: bytes('2'), aim: bytes('3'), bake: 'old' });
  await notes.saveEyes(first, { image: bytes('4'), bake: 'new' });
  // The image, its thumb and the new eyes picture remain. The first eyes and aim pictures went
  // when the second call replaced them.
  expect(await pictures()).toHaveLength(3);
  const [listed] = await notes.getOnce(videoSrc);
  expect(await readFile(listed?.eyesImagePath ?? '', 'utf8')).toBe('4');
  // The second call brought no aim picture, and the former one must not stay with eyes it wasn't
  // made for.
  expect(listed).toMatchObject({ snapshot: { eyesBake: 'new' }, aimImagePath: undefined });

  expect(await notes.delete(first)).toEqual({ success: true });
  expect((await notes.getOnce(videoSrc)).map(({ content }) => content)).toEqual(['second']);
  expect(await pictures()).toEqual([]);
  // The note was last updated at startMs and the clock still shows that, so its deletion is dated
  // one millisecond later.
  expect(await stored()).toMatchObject([{ deletedAt: startMs + 1, updatedAt: startMs + 1 }, { content: 'second' }]);
  expect(await notes.update(first, { content: 'back' })).toMatchObject({ success: false });
});

test('old notes without an id are edited and answered', async () => {
  const old = { videoSrc, timestamp: 3, content: 'old', createdAt: 5 };
  // The deleted note comes first, so the old one is at index 1 of the file though it is the first
  // listed.
  await writeSidecar({ events, notes: [{ ...old, createdAt: 4, deletedAt: 4 }, old as Note] });
  const [listed] = await notes.getOnce(videoSrc);
  expect(listed?.id).toBe('match:5:0');
  // This id exists only in the list. The stored note has none, so createdAt has to decide.
  const ref = { videoSrc, createdAt: 5, id: listed?.id };
  // The drawing must be ignored, since this note has no snapshot to draw on.
  await notes.update(ref, { content: ' new ', drawing: [{ color: '#000000', points: [0, 0] }] });
  await notes.addReply(ref, 'first');
  await notes.addReply(ref, 'second');
  const [first, second] = (await stored())[1]?.replies ?? [];
  expect(await notes.updateReply(ref, first?.id ?? '', 'changed')).toEqual({ success: true });
  expect(await notes.deleteReply(ref, second?.id ?? '')).toEqual({ success: true });
  // A deleted reply is still in the file but can't be found for another change.
  expect(await notes.deleteReply(ref, second?.id ?? '')).toMatchObject({ success: false });
  const [changed] = await notes.getOnce(videoSrc);
  expect(changed).toMatchObject({ content: 'new', updatedAt: startMs, replies: [{ content: 'changed' }] });
  expect(changed).not.toHaveProperty('drawing');
  // The second reply is kept in the file as deleted and left out of the list.
  expect(changed?.replies).toHaveLength(1);
});

test('notes are changed where their match lies now, wherever they were written', async () => {
  // This path is outside the library, so the update below works only if the listed note carries
  // the match's present path.
  const elsewhere = { videoSrc: 'file://C:\\Matches\\match.mkv', timestamp: 3, content: 'old', createdAt: 5 };
  await writeSidecar({ events, notes: [elsewhere] });
  const [listed] = await notes.getOnce(videoSrc);
  expect(await notes.update(listed!, { content: 'new' })).toEqual({ success: true });
});

test('a note or reply that is sent twice is stored once', async () => {
  const note = { id: '0b5e1c1e-4b0f-4d3e-9c56-1d4f5c3d2a10', snapshot: lineup, image: bytes('1') };
  const first = await save(note);
  // With a later clock, an equal answer proves that createdAt comes from the stored note.
  now += 1000;
  expect(await save(note)).toEqual(first);
  expect([(await stored()).length, (await pictures()).length]).toEqual([1, 1]);
  for (const id of ['reply', 'reply', 'other']) await notes.addReply(first, 'Yes', id);
  expect((await stored())[0]?.replies?.map(({ id }) => id)).toEqual(['reply', 'other']);
  // Without room for it, sending it again must not cost the stored note its picture.
  await mkdir(join(library, 'match.json.tmp'));
  await expect(save(note)).rejects.toThrow();
  expect(await pictures()).toHaveLength(1);
});

test('a list that cannot be read is not taken for an empty one', async () => {
  // getOnce must throw here, as an empty list would look like a match without notes.
  await writeFile(join(library, 'match.json'), '{');
  await expect(notes.getOnce(videoSrc)).rejects.toThrow('damaged');
});

test('of a damaged note what can be shown is listed, beside the others', async () => {
  const basics = { videoSrc, timestamp: 1, createdAt: 1 };
  const whole = { ...basics, content: 'whole', drawing: [{ color: '#ffffff', points: [0, 1] }], replies: [] };
  // The null entry is dropped. The other keeps its place in the list with empty content, while its
  // unusable drawing and replies are left out.
  const damaged = [null, { ...basics, content: 5, drawing: [{ color: '#ffffff', points: 'x' }], replies: [null] }];
  await writeSidecar({ events, notes: [whole, ...damaged] as Note[] });
  const listed = await notes.getOnce(videoSrc);
  expect(listed.map(({ content, drawing, replies }) => ({ content, drawing, replies }))).toEqual([
    { content: 'whole', drawing: whole.drawing, replies: [] },
    { content: '' },
  ]);
});

test('a note for a match that is gone leaves nothing behind', async () => {
  // The match is looked for before any picture is stored, so not even a picture folder may appear.
  const gone = { videoSrc: `file://${join(library, 'gone.mkv')}`, snapshot: lineup, image: bytes('1') };
  await expect(save(gone)).rejects.toThrow('not in the library any more');
  // A path outside the library gets the same answer as a match that is gone.
  await expect(save({ videoSrc: 'file:///etc/match.mkv' })).rejects.toThrow('not in the library any more');
  expect(await readdir(library)).toEqual(['match.json']);
});

const stroke = { color: '#12abEF', points: [0, 1, 0.5, 0.5] };
/**
 * Sits on the limits: x and y at both ends of 0 to 1, the lowest tick and the highest time. One
 * stroke needs two times.
 */
const pin = { x: 0, y: 1, tick: 0, strokes: [stroke], timing: [0, 600_000] };
// Each bad value breaks one rule alone. 1026 numbers are even but over the 1024 of a stroke; 20
// strokes of 1024 are each allowed, with 40 times to match, but make 20,480 numbers, over the
// 16,384 of a pin.
test.each([
  { name: 'a pin', value: pin, valid: true },
  { name: 'a pin without a drawing', value: { ...pin, strokes: [], timing: [] }, valid: true },
  { name: 'a spot off the map', value: { ...pin, x: 1.01 } },
  { name: 'half a tick', value: { ...pin, tick: 0.5 } },
  { name: 'half a point', value: { ...pin, strokes: [{ ...stroke, points: [0, 0, 1] }] } },
  { name: 'a short colour', value: { ...pin, strokes: [{ ...stroke, color: '#fff' }] } },
  { name: 'a missing time', value: { ...pin, timing: [0] } },
  { name: 'too long a stroke', value: { ...pin, strokes: [{ ...stroke, points: Array(1026).fill(0) }] } },
  {
    name: 'too much in all',
    value: { ...pin, strokes: Array(20).fill({ ...stroke, points: Array(1024).fill(0) }), timing: Array(40).fill(0) },
  },
  { name: 'nothing', value: null },
])('pins: $name', ({ value, valid = false }) => expect(validateNotePin(value)).toBe(valid));

// Both kinds of slash are refused, as a backslash separates folders on Windows. The name must also
// have something before .webp and nothing after it.
test.each([
  ['3f2a-9_2.webp', true],
  ['3f2a.thumb.webp', true],
  ['../3f2a.webp', false],
  ['a\\b.webp', false],
  ['.webp', false],
  ['a.webp.exe', false],
])('picture name %s', (name, valid) => expect(isNotePictureName(name)).toBe(valid));

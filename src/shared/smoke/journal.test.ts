/*
 * Checks the base64 decoder and the record reader against journals built byte by byte. The helpers
 * make bodies, put a header before each and encode the whole, so that most tests go through the
 * same entry as real data. Damaged input is judged by how many frames survive before it.
 */
import { expect, test } from 'vitest';
import { decodeJournalBase64, readSmokeJournal } from './journal.ts';
import { mortonIndex } from './voxel-grid.ts';

/**
 * The length in the header counts the body alone, not these 4 bytes.
 */
const record = (seq: number, body: Buffer) => {
  const header = Buffer.alloc(4);
  header.writeUInt16LE(seq);
  header.writeUInt16LE(body.length, 2);
  return Buffer.concat([header, body]);
};
/**
 * The shortest body that is read: the stop byte, the flags and a count of no extra entries.
 */
const plain = Buffer.from([0, 0, 0]);
const stop = Buffer.from([1, 0, 0]);
/** Seed (1, 2, 3) of age 0.5; one extra entry at the end. */
const seeded = Buffer.concat([Buffer.from([0, 1, 1, 1, 2, 3, 9, 0, 0, 0, 0x3f, 1]), Buffer.alloc(20)]);
/**
 * Cube numbers go low byte first, so 600 is 88, 2. The last byte, 128, is the top of the second
 * word and makes it 0x80000000.
 */
const blocks = (...cubes: number[]) =>
  Buffer.concat([
    Buffer.from([0, 2, cubes.length, 0]),
    ...cubes.map((cube) => Buffer.from([cube & 255, cube >> 8, 1, 0, 0, 0, 0, 0, 0, 128])),
    Buffer.from([0]),
  ]);

/**
 * Numbering starts at 5, which tells a `seq` read from the header apart from a mere position.
 * Passing undefined for `ticks` gives the three defaults.
 */
const read = (bodies: readonly Buffer[], ticks = [10, 17, 24]) =>
  readSmokeJournal(Buffer.concat(bodies.map((body, i) => record(i + 5, body))).toString('base64'), ticks);

test.each([
  ['AQID', [1, 2, 3]],
  ['AQI=', [1, 2]],
  ['AQI', [1, 2]],
  ['AQ==', [1]],
  ['+/+/', [251, 255, 191]],
])('%s decodes', (text, bytes) => expect([...decodeJournalBase64(text)]).toEqual(bytes));

// The dotless ı has a code above 127, beyond the decoder's table, and `=` counts as padding only
// at the end.
test.each(['AQ ID', 'AQ-D', 'AQ_D', 'AQıD', 'A=QI'])('%s is not base64', (text) => {
  expect(() => decodeJournalBase64(text)).toThrow('smoke journal is not base64');
});

test('reads seeds, walls and the end of seeding', () => {
  // Cube 600 is missing from the second frame: numbers from 512 up are dropped without losing the
  // record.
  expect(read([seeded, blocks(600, 3), stop])).toEqual([
    { seq: 5, tick: 10, stopSeeding: false, seeds: [{ index: mortonIndex(1, 2, 3), age: 0.5 }], blocked: [] },
    { seq: 6, tick: 17, stopSeeding: false, seeds: null, blocked: [3, 1, 0x80000000] },
    { seq: 7, tick: 24, stopSeeding: true, seeds: null, blocked: [] },
  ]);
});

// The case with a rest has a sound record after the bad one, which shows that reading stops there
// and doesn't skip ahead.
test.each([
  ['as many as there are ticks', [plain, plain, plain], [10, 17], 2],
  ['up to an unknown flag', [plain, Buffer.from([0, 4, 0])], undefined, 1],
  ['up to a seed outside the grid', [plain, Buffer.from([0, 1, 1, 32, 0, 0, 0, 0, 0, 0, 0, 0])], undefined, 1],
  ['up to a body that is too short', [plain, Buffer.from([0, 0])], undefined, 1],
  ['up to a body with a rest', [plain, Buffer.from([0, 0, 0, 0]), plain], undefined, 1],
  ['up to a list that runs out', [plain, Buffer.from([0, 2, 9, 0, 1])], undefined, 1],
  ['nothing of nothing', [], undefined, 0],
] as const)('reads records: %s', (_, bodies, ticks, count) => {
  expect(read(bodies, ticks && [...ticks])).toHaveLength(count);
});

test('a record that the data cuts off is left out', () => {
  const data = Buffer.concat([record(0, plain), record(1, seeded)]);
  // One byte less puts the end of the second record past the data; the first stays whole.
  expect(readSmokeJournal(data.subarray(0, -1).toString('base64'), [1, 2])).toHaveLength(1);
});

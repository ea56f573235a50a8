/*
 * Runs importArchives on real ZIP files built with yazl in a temporary folder, and checks both the
 * answer and what is left on disk. Broken archives are made by changing the bytes of a sound one
 * after it was written. The destination is removed before each test, so a listing of it shows only
 * what that test unpacked. The last table tests SafeNames alone.
 */
import { createWriteStream, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { afterAll, beforeEach, expect, test } from 'vitest';
import { ZipFile } from 'yazl';
import { importArchives } from './import-archives.ts';
import { SafeNames } from './safe-name.ts';

const folder = mkdtempSync(join(tmpdir(), 'tolvanex-archives-'));
const destinationRoot = join(folder, 'unpacked');
beforeEach(() => rmSync(destinationRoot, { recursive: true, force: true }));
afterAll(() => rmSync(folder, { recursive: true }));

type Entries = Record<string, string>;
/**
 * ZIP keeps times in steps of two seconds, so a time with odd seconds might not come back equal.
 */
const played = new Date(2026, 0, 5, 18, 30);

async function zip(name: string, entries: Entries, { compress = true, change = (bytes: Buffer) => bytes } = {}) {
  const file = new ZipFile();
  for (const [entry, content] of Object.entries(entries)) {
    // A slash at the end makes a folder entry: 'c.dem/' has to be passed over although it looks
    // like a demo.
    if (entry.endsWith('/')) file.addEmptyDirectory(entry);
    else file.addBuffer(Buffer.from(content), entry, { mtime: played, compress });
  }
  file.end();
  const path = join(folder, name);
  await pipeline(file.outputStream, createWriteStream(path));
  writeFileSync(path, change(readFileSync(path)));
  return path;
}

/** Changes a number of the archive's own description of its only entry. */
const patch = (offset: number, value: number) => (bytes: Buffer) => {
  // Offsets count from the start of the entry's central directory header: 16 is the CRC-32 and 24
  // the unpacked size. At 8 two 16-bit fields are written at once, so 0x8_0001 sets the flags to
  // 1, encrypted, and the method to 8, deflate.
  bytes.writeUInt32LE(value, bytes.indexOf('PK\x01\x02', 0, 'latin1') + offset);
  return bytes;
};

test('takes the demos, whatever their folders and cases, and nothing else', async () => {
  const path = await zip('My match!.zip', { 'a/x.dem': 'one', 'b/X.DEM': 'two', 'read me.txt': 'no', 'c.dem/': '' });
  const empty = await zip('empty.zip', { 'notes.txt': 'no' });
  const { archives, issues } = await importArchives({ archivePaths: [path, empty], destinationRoot });
  expect(issues).toEqual([]);
  const [archive, none] = archives;
  expect(archive).toMatchObject({ entryNames: ['a/x.dem', 'b/X.DEM'], demoEntryCount: 2, extractedBytes: 6 });
  // Names are compared without regard to case, as 'X.dem' would overwrite 'x.dem' on Windows.
  expect(archive!.demoPaths.map((demo) => basename(demo))).toEqual(['x.dem', 'X_2.dem']);
  expect(archive!.demoPaths.map((demo) => readFileSync(demo, 'utf8'))).toEqual(['one', 'two']);
  expect(statSync(archive!.demoPaths[0]!).mtime).toEqual(played);
  expect(none).toMatchObject({ demoPaths: [], demoEntryCount: 0 });
  expect(readdirSync(destinationRoot)).toEqual([expect.stringMatching(/^My_match_-[0-9a-f-]{36}$/)]);
});

test('takes no more than asked for, over all archives', async () => {
  const paths = [
    await zip('1.zip', { 'a.dem': 'a', 'b.dem': 'b' }),
    await zip('2.zip', { 'c.dem': 'c', 'd.dem': 'd' }),
  ];
  // The first archive uses up 2 of the 3, so the second gives 1 but still counts both of its
  // demos.
  const { archives } = await importArchives({ archivePaths: paths, destinationRoot, maxDemos: 3 });
  expect(archives.map(({ demoPaths, demoEntryCount }) => [demoPaths.length, demoEntryCount])).toEqual([
    [2, 2],
    [1, 2],
  ]);
});

test.each([
  { name: 'no archive', change: () => Buffer.from('something else'), message: "Couldn't open that ZIP file" },
  { name: 'an entry larger than it says', change: patch(24, 2), message: "Couldn't read x.dem" },
  { name: 'an entry that promises too much', change: patch(24, 0xffff_fff0), message: "Couldn't read x.dem" },
  { name: 'a damaged entry', change: patch(16, 1), message: "Couldn't read x.dem" },
  { name: 'a password', change: patch(8, 0x8_0001), message: "Password-protected demos aren't supported (x.dem)" },
  {
    name: 'a name that leaves the folder',
    // Both names have 8 characters and latin1 keeps every byte, so the lengths and offsets in the
    // archive still hold and only the path is wrong.
    change: (bytes: Buffer) => Buffer.from(bytes.toString('latin1').replaceAll('ab/x.dem', '../x.dem'), 'latin1'),
    entry: 'ab/x.dem',
    message: 'invalid relative path: ../x.dem',
  },
])('$name is an issue, leaves nothing, and holds up nobody', async ({ change, message, entry = 'x.dem' }) => {
  const bad = await zip('bad.zip', { [entry]: 'a demo' }, { change });
  const good = await zip('good.zip', { 'y.dem': 'a demo' });
  const { archives, issues } = await importArchives({ archivePaths: [bad, good], destinationRoot });
  expect(issues).toEqual([{ archivePath: bad, message }]);
  expect(archives).toHaveLength(1);
  expect(readdirSync(destinationRoot)).toEqual([expect.stringMatching(/^good-/)]);
});

test.each([
  { names: ['a/b/match one.dem', 'C:\\x\\match_one.dem'], safe: ['match_one', 'match_one_2'] },
  { names: ['..dem', '...', 'x'.repeat(130)], safe: ['demo_1', 'demo_2', 'x'.repeat(120)] },
  { names: ['con.dem', 'LPT1.old.dem', 'console.dem'], safe: ['_con', '_LPT1.old', 'console'] },
  { names: ['Žďár.dem', 'a<b>:c.dem'], safe: ['Žďár', 'a_b_c'] },
])('$names become $safe', ({ names, safe }) => {
  const given = new SafeNames();
  // '..dem' loses its extension and then the dot that is left, so the number of the call names it:
  // demo_1.
  expect(names.map((name) => given.next(name))).toEqual(safe);
});

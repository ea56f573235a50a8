/*
 * Packs a megabyte, unpacks it through openLocalDemo and checks that the size limit holds.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gzipSync, zstdCompressSync } from 'node:zlib';
import { expect, onTestFinished, test } from 'vitest';
import { openLocalDemo } from './open-demo.ts';

test.each([
  { ending: 'gz', pack: gzipSync },
  { ending: 'zst', pack: zstdCompressSync },
])('a demo in .$ending is unpacked, unless it would fill the drive', async ({ ending, pack }) => {
  const folder = mkdtempSync(join(tmpdir(), 'tolvanex-open-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const [path, work] = [join(folder, `a.dem.${ending}`), join(folder, 'work')];
  const content = Buffer.alloc(1 << 20, 7);
  writeFileSync(path, pack(content));

  // One byte over the limit is too much, however small the packed file is.
  await expect(openLocalDemo(path, work, content.length - 1)).rejects.toThrow('too large');
  // A failed try takes the whole folder with it.
  expect(existsSync(work)).toBe(false);
  // Exactly the limit is allowed, and the folder is made anew.
  const { demoPath } = await openLocalDemo(path, work, content.length);
  expect(readFileSync(demoPath).equals(content)).toBe(true);
});

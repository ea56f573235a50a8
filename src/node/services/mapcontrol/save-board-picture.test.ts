/*
 * Saves pictures into a temporary folder and checks the answer, the file and the log line. The
 * clock stands at 1700, which makes file names predictable.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { saveBoardPicture } from './save-board-picture.ts';

const folder = mkdtempSync(join(tmpdir(), 'tolvanex-picture-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

const logged: string[] = [];
/**
 * An error is logged as a message and a cause; joined, they make one entry to compare.
 */
const note = (...words: unknown[]) => void logged.push(words.join(' '));
const save = (data: number[], outputDir: string) =>
  saveBoardPicture(
    { data: Uint8Array.from(data), outputDir, sourcePath: '/matches/Nuke #2 100%.mkv' },
    { now: () => 1700, log: { info: note, error: note } },
  );

// The match's name has a space, a # and a %, and all of them must come through unchanged.
test('a board picture is named by its match, in a folder that is made for it', async () => {
  const imagePath = join(folder, 'Clips', 'Nuke #2 100%_board_1700.png');
  expect(await save([1, 2], join(folder, 'Clips'))).toEqual({ success: true, imagePath });
  expect([...readFileSync(imagePath)]).toEqual([1, 2]);
  expect(logged.pop()).toBe(`[Board Capture] Saved ${imagePath}`);
});

test('an empty picture and a folder that cannot be made are told', async () => {
  expect(await save([], folder)).toEqual({ success: false, error: 'The board capture came back empty' });
  // A plain file stands where a parent folder is needed, so the folder can't be made.
  writeFileSync(join(folder, 'file'), '');
  expect(await save([1], join(folder, 'file', 'Clips'))).toMatchObject({ success: false });
  expect(logged.pop()).toContain('Failed to save board capture:');
});

/*
 * Exports a real clip twice with a real encoder, once with the game running and once without, and
 * reads from a log of the command lines how many threads were asked for.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { ffmpegProgram, runFfmpeg } from '../../../../../test/pretend/recording.ts';
import { ClipExporter } from './clip-exporter.ts';

test.skipIf(process.platform === 'win32')('a clip takes few of the cores while the game runs', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tolvanex-clips-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const sourcePath = join(folder, 'match.mkv');
  await runFfmpeg(['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=30:d=3', sourcePath]);
  const [calls, program] = [join(folder, 'calls'), join(folder, 'ffmpeg')];
  // Notes its arguments as one line in `calls`, then hands over to the real program.
  writeFileSync(program, `#!/bin/sh\necho "$@" >> '${calls}'\nexec ${ffmpegProgram} "$@"\n`, { mode: 0o755 });
  const isGameRunning = vi.fn();
  const exporter = new ClipExporter({
    isOurs: () => true,
    isGameRunning,
    ffmpegPath: () => program,
    folder: () => join(folder, 'Clips'),
    onExported: async () => {},
    now: () => 0,
    log: { debug: vi.fn(), info: vi.fn(), warn: vi.fn(), error: vi.fn() },
  });
  for (const isRunning of [true, false]) {
    isGameRunning.mockReturnValue(isRunning);
    expect(await exporter.exportClip({ sourcePath, startTime: 0, endTime: 2 })).toMatchObject({ success: true });
  }
  // Other runs of the program are logged too; only an encoding names libx264.
  const encodings = readFileSync(calls, 'utf8')
    .split('\n')
    .filter((line) => line.includes('libx264'));
  // The decoder has threads of its own.
  expect(encodings.map((line) => line.match(/-threads 2 /g)?.length)).toEqual([2, undefined]);
});

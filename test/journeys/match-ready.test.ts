import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { HeadlessApp } from '../pretend/headless-app.ts';
import { MatchScript } from '../pretend/match-script.ts';
import { createPretendPc } from '../pretend/pretend-pc.ts';
import { writeRecording } from '../pretend/recording.ts';

const startMs = Date.UTC(2026, 0, 31, 18, 1);

test('a finished match announces itself with its best moment and a picture of it', async () => {
  const pc = await createPretendPc();
  await writeRecording(pc.recordingRoot, 180, { startMs: startMs - 60_000 });
  pc.writeSettings({ outputPath: join(pc.folder, 'My matches') });
  // In the tray: who looks at the app needs no notice.
  const app = new HeadlessApp({ ...pc, args: ['--hidden'] });
  onTestFinished(async () => {
    await app.process.end();
    await pc.remove();
  });
  await pc.game.start();
  await app.start();
  const match = new MatchScript({ startMs }).freezeTime().wait(15).live().wait(10).kill('Ana').wait(5).kill('Bo');
  await pc.play(match.wait(5).kill('Cem').wait(40).roundEnd('CT').wait(15).menu(), app);

  const told = () => app.process.log.filter((line) => line.includes('[notify]'));
  await vi.waitFor(() => expect(told()).toEqual([expect.stringContaining('match_ready: Your first match is ready')]), {
    timeout: 40_000,
  });
  expect(readdirSync(join(pc.profile, 'pictures'))).toEqual([expect.stringMatching(/^match-\d+\.jpg$/)]);
  expect(app.process.errors).toEqual([]);
});

/*
 * Checks what the app announces while it sits in the tray, once for a match that was played and
 * once for an imported demo. Both tests prepare a pretend PC and its settings before the app
 * starts, then wait for lines in the app's log, because the notice comes after longer work in the
 * background.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { HeadlessApp } from '../pretend/headless-app.ts';
import { playMatch } from '../pretend/match-maker/play-match.ts';
import { writeRecordingOf } from '../pretend/match-maker/to-recording.ts';
import { MatchScript } from '../pretend/match-script.ts';
import { createPretendPc } from '../pretend/pretend-pc.ts';
import { writeRecording } from '../pretend/recording.ts';

const startMs = Date.UTC(2026, 0, 31, 18, 1);

test('a finished match announces itself with its best moment and a picture of it', async () => {
  const pc = await createPretendPc();
  // Three minutes of recording that begin a minute early, so the whole match lies inside it.
  await writeRecording(pc.recordingRoot, 180, { startMs: startMs - 60_000 });
  pc.writeSettings({ outputPath: join(pc.folder, 'My matches') });
  // In the tray: who looks at the app needs no notice.
  const app = new HeadlessApp({ ...pc, args: ['--hidden'] });
  onTestFinished(async () => {
    // The app has to end first, since it still works in the folder that is removed next.
    await app.process.end();
    await pc.remove();
  });
  await pc.game.start();
  await app.start();
  // The kills come 25, 30 and 35 seconds into the match, close enough to make one moment. The
  // round ends at 75 and the menu follows at 90.
  const match = new MatchScript({ startMs }).freezeTime().wait(15).live().wait(10).kill('Ana').wait(5).kill('Bo');
  await pc.play(match.wait(5).kill('Cem').wait(40).roundEnd('CT').wait(15).menu(), app);

  const told = () => app.process.log.filter((line) => line.includes('[notify]'));
  await vi.waitFor(() => expect(told()).toEqual([expect.stringContaining('match_ready: Your first match is ready')]), {
    timeout: 40_000,
  });
  expect(readdirSync(join(pc.profile, 'pictures'))).toEqual([expect.stringMatching(/^match-\d+\.jpg$/)]);
  expect(app.process.errors).toEqual([]);
});

test('a demo that was dropped is filed by its rule and announces its replay', async () => {
  const pc = await createPretendPc();
  const demoPath = join(pc.folder, 'scrim.dem');
  writeRecordingOf(playMatch({ rounds: 1 }), demoPath);
  // The rule refers to the folder by its id, so the folder has to be in the stored tree from the
  // start.
  pc.writeSettings({
    outputPath: join(pc.folder, 'My matches'),
    videoTree: [{ id: 'folder-1', parent: '', text: 'Scrims', droppable: true, data: { type: 'folder' } }],
    autoFileRules: { manual: 'folder-1' },
  });
  const app = new HeadlessApp({ ...pc, args: ['--hidden'] });
  onTestFinished(async () => {
    await app.process.end();
    await pc.remove();
  });
  await app.start();
  await app.rpc.demo.importDemoFiles.mutate({ paths: [demoPath] });
  const log = () => app.process.log.join('\n');
  await vi.waitFor(() => expect(log()).toContain("replay_ready: Mirage's 2D replay is ready"), { timeout: 30_000 });
  // Both checks search the whole log, so it does not matter which of the two lines comes first.
  await vi.waitFor(() => expect(log()).toContain('Auto-filed scrim_2d.mkv into Scrims (rule: manual)'));
  expect(app.process.errors).toEqual([]);
});

import { chmodSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Sidecar } from '../../src/shared/records/sidecar.ts';
import { AppProcess } from '../pretend/app-process.ts';
import { MatchScript } from '../pretend/match-script.ts';
import { createPretendPc } from '../pretend/pretend-pc.ts';
import { ffmpegProgram, writeRecording } from '../pretend/recording.ts';
import { writeTimeline } from '../pretend/timeline.ts';

const startMs = Date.UTC(2026, 0, 31, 18);

/** A match of six minutes that Steam recorded while the app was closed. */
async function missAMatch() {
  const pc = await createPretendPc();
  onTestFinished(() => pc.remove());
  const { recordingRoot, profile, folder } = pc;
  await writeRecording(recordingRoot, 420, { startMs });
  const match = new MatchScript({ startMs: startMs + 30_000 });
  match.freezeTime().wait(15).live().wait(8).kill('Ana', 'ak47', { headshot: true }).wait(120).roundEnd('CT');
  match.wait(5).freezeTime().wait(15).live().wait(180).roundEnd('CT').wait(20).menu();
  writeTimeline(recordingRoot, startMs, [match]);
  const library = join(folder, 'My matches');
  mkdirSync(profile, { recursive: true });
  writeFileSync(join(profile, 'settings.json'), JSON.stringify({ recordingPath: recordingRoot, outputPath: library }));
  return { pc, library, saved: () => readdirSync(library).filter((name) => /\.(mkv|json)$/.test(name)) };
}

test('a match that was missed is saved from Steam’s recording, once, though the app is killed meanwhile', async () => {
  const { pc, library, saved } = await missAMatch();
  // Slow enough to be caught in the act.
  const slowFfmpeg = join(pc.folder, 'ffmpeg');
  writeFileSync(slowFfmpeg, `#!/bin/sh\n${ffmpegProgram} "$@"\nstatus=$?\nsleep 2\nexit $status\n`);
  chmodSync(slowFfmpeg, 0o755);
  const env = { ...pc.env, TOLVANEX_FFMPEG_PATH: slowFfmpeg };
  const app = new AppProcess({ profile: pc.profile, env, shell: 'browser' });
  onTestFinished(() => app.end());
  const start = () => app.start((line) => line.includes('http'));
  await start();
  await vi.waitFor(() => expect(readdirSync(library).join()).toContain('.saving'), 20_000);
  await app.kill();
  expect(saved()).toEqual([]);

  env.TOLVANEX_FFMPEG_PATH = '';
  await start();
  await vi.waitFor(() => expect(saved()).toHaveLength(2), 20_000);
  const sidecar = JSON.parse(readFileSync(join(library, saved()[0] ?? ''), 'utf8')) as Sidecar;
  expect(sidecar).toMatchObject({
    metadata: { mapName: 'de_mirage', gameMode: 'competitive' },
    events: expect.arrayContaining([expect.objectContaining({ type: 'kill', weapon: 'ak47', isHeadshot: true })]),
  });
  await vi.waitFor(() => expect(readdirSync(join(pc.profile, 'pending-saves'))).toEqual([]));
  await app.quit();
  await start();
  const looked = () => app.log.some((line) => line.includes('Recovery leaves out de_mirage (already-extracted)'));
  await vi.waitFor(() => expect(looked()).toBe(true), 20_000);
  expect(saved()).toHaveLength(2);
  expect(readdirSync(library).toSorted()).toEqual(['Tolvanex Data', ...saved()].toSorted());
});

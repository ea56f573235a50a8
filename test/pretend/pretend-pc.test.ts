/*
 * Tests the pretend machine itself: the recording that ffmpeg makes, the game process that posts
 * over HTTP, and the scripted match. Each test builds its own machine through `pretendPc`, while
 * one shared start time makes folder names and post times predictable. The last test starts no
 * game: it reads the script's posts directly, then hands the same script to `writeTimeline`.
 */
import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { join } from 'node:path';
import { json } from 'node:stream/consumers';
import { expect, onTestFinished, test } from 'vitest';
import { findFlashes } from './flashes.ts';
import type { GamePayload } from './game-payload.ts';
import { MatchScript } from './match-script.ts';
import { createPretendPc } from './pretend-pc.ts';
import { runFfmpeg, writeRecording } from './recording.ts';
import { writeTimeline } from './timeline.ts';

/**
 * Has to be called inside a running test, because the removal is tied to that test. It also runs
 * when an expectation fails, so no game or folder is left behind.
 */
async function pretendPc() {
  const pc = await createPretendPc();
  onTestFinished(() => pc.remove());
  return pc;
}

/**
 * Months count from 0, so this is 31 January, 18:00:00 UTC.
 */
const startMs = Date.UTC(2026, 0, 31, 18);

test('a recording has Steam’s layout, and picture and sound in step', async () => {
  const { recordingRoot, folder } = await pretendPc();
  const clip = await writeRecording(recordingRoot, 12, { startMs });
  expect(clip).toBe(join(recordingRoot, 'video/bg_730_20260131_180000'));
  // 12 seconds at the default 3 seconds a chunk make four chunks for each stream.
  const chunks = [1, 2, 3, 4].map((n) => `0000${n}.m4s`);
  expect(readdirSync(clip).toSorted()).toEqual([
    ...chunks.map((name) => `chunk-stream0-${name}`),
    'chunk-stream0-00005.m4s.tmp',
    ...chunks.map((name) => `chunk-stream1-${name}`),
    'init-stream0.m4s',
    'init-stream1.m4s',
    'session.mpd',
  ]);

  // The streams are copied, not encoded again, so the times measured below are the recording's
  // own.
  const video = join(folder, 'whole.mkv');
  await runFfmpeg(['-i', join(clip, 'session.mpd'), '-c', 'copy', video]);
  const { flashesMs, beepsMs } = await findFlashes(video);
  // Flashes come at 0, 5 and 10 seconds; the next would be at 15, after the end.
  expect(flashesMs).toHaveLength(3);
  expect(beepsMs).toHaveLength(3);
  for (const [i, atMs] of [0, 5000, 10_000].entries()) {
    // At 30 frames a second a frame lasts about 33 ms, so this allows an error of one frame but
    // not of two.
    expect(Math.abs((flashesMs[i] ?? 0) - atMs)).toBeLessThan(40);
    expect(Math.abs((beepsMs[i] ?? 0) - atMs)).toBeLessThan(40);
  }
});

test('only the running game has its name, and its posts reach the port of the installed config', async () => {
  const { game } = await pretendPc();
  const received: GamePayload[] = [];
  const server = createServer((request, response) => {
    // The answer goes out only once the body is stored, so `received` can be checked as soon as
    // `post` has its 200.
    void json(request).then((body) => {
      received.push(body as GamePayload);
      response.end();
    });
  });
  onTestFinished(() => void server.close());
  const port = Number(/127\.0\.0\.1:(\d+)/.exec(readFileSync(game.configFile, 'utf8'))?.[1]);
  await new Promise<void>((resolve) => server.listen(port, '127.0.0.1', resolve));

  await game.start();
  if (process.platform === 'linux') {
    // `pgrep -x` matches whole names and prints one id per line, so a second process of that name
    // would fail this too.
    expect(execFileSync('pgrep', ['-x', game.processName], { encoding: 'utf8' }).trim()).toBe(String(game.pid));
  }
  const { payload } = new MatchScript({ startMs }).menu().posts[0] as { payload: GamePayload };
  expect(await game.post(payload)).toBe(200);
  expect(received).toEqual([payload]);
  await game.close();
  // The server is still listening here, so the refusal comes from the closed game and not from a
  // dead port.
  await expect(game.post(payload)).rejects.toThrow('running game');
});

test('a match is told post by post', async () => {
  const match = new MatchScript({ startMs });
  match.menu().wait(5).warmup().wait(5).freezeTime().wait(15).live();
  // `death` takes three seconds of its own: health 0 at 37, a teammate's view at 40. The wait of
  // 20 therefore ends at 60.
  match.wait(10).kill('Ana', 'ak47', { headshot: true }).wait(2).death('Bo').wait(20).plant().wait(40).explode();
  match.roundEnd('T').halfTime().wait(10).freezeTime().gameOver().menu();
  // `join` turns missing values into empty text, which is why the menu lines end in blanks.
  const seen = match.posts.map(({ atMs, payload: { map, round, player, phase_countdowns } }) =>
    [
      (atMs - startMs) / 1000,
      map ? `${map.phase} ${map.team_ct.score}-${map.team_t.score}` : player.activity,
      round?.phase,
      player.name,
      player.team,
      player.state?.health,
      player.state?.round_kills,
      phase_countdowns?.phase_ends_in,
    ].join(' '),
  );
  // Scores read CT first. The lost round is 0-1 while Zoë is CT and 1-0 once half-time has made
  // her T.
  expect(seen).toEqual([
    '0 menu  Zoë    ',
    '5 warmup 0-0 live Zoë CT 100 0 60.0',
    '10 live 0-0 freezetime Zoë CT 100 0 15.0',
    '25 live 0-0 live Zoë CT 100 0 115.0',
    '35 live 0-0 live Zoë CT 100 1 105.0',
    '37 live 0-0 live Zoë CT 0 1 103.0',
    '40 live 0-0 live Friend 1 CT 100 0 100.0',
    '60 live 0-0 live Friend 1 CT 100 0 40.0',
    '100 live 0-0 live Friend 1 CT 100 0 0.0',
    '100 live 0-1 over Friend 1 CT 100 0 5.0',
    '100 intermission 0-1 over Friend 1 CT 100 0 5.0',
    '110 live 1-0 freezetime Zoë T 100 0 15.0',
    '110 gameover 1-0 freezetime Zoë T 100 0 15.0',
    '110 menu  Zoë    ',
  ]);

  const { recordingRoot } = await pretendPc();
  const timeline = JSON.parse(readFileSync(writeTimeline(recordingRoot, startMs, [match]), 'utf8'));
  // Menu posts have no map and don't count: the match runs from the warmup at 5 seconds to the
  // game over at 110.
  expect(timeline.entries[0]).toMatchObject({ type: 'phase', time: '5000', duration: '105000' });
  expect(timeline.entries[2]).toMatchObject({ type: 'event', time: '35000', title: 'You killed Ana' });
});

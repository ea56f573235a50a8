// npm run pretend: the app beside a pretend game that plays a short match. Both forget everything at the end.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { MatchScript } from './match-script.ts';
import { createPretendPc } from './pretend-pc.ts';
import { startRecording } from './recording.ts';
import { writeTimeline } from './timeline.ts';

const say = (text: string) => console.log(`Pretend game: ${text}`);

const pc = await createPretendPc();
const app = spawn(process.execPath, ['--enable-source-maps', join(import.meta.dirname, '../../dist/node/browser.js')], {
  env: { ...process.env, ...pc.env, TOLVANEX_PROFILE: pc.profile },
  stdio: 'inherit',
});
let recording: Awaited<ReturnType<typeof startRecording>> | undefined;
app.once('exit', () => void cleanUp());
async function cleanUp() {
  await recording?.stop();
  await pc.remove();
  process.exit();
}
// Ctrl+C reaches the app by itself.
process.on('SIGINT', () => {});
process.on('SIGTERM', () => app.kill());

await setTimeout(5000);
await pc.game.start();
recording = await startRecording(pc.recordingRoot, { size: '1280x720' });
say('started, and Steam records it');

const match = new MatchScript({ startMs: Date.now() + 3000 }).menu().wait(3).warmup().wait(3);
match.freezeTime().wait(4).live().wait(6).kill('Ana', 'ak47', { headshot: true }).wait(3).kill('Bo', 'ak47');
match.wait(5).plant().wait(4).defuse().roundEnd('CT').wait(3);
match.freezeTime().wait(4).live().wait(9).kill('Cleo', 'm4a1').wait(4).death('Dara').wait(3).roundEnd('T').wait(3);
match.freezeTime().wait(4).live().wait(5).assist().wait(6).kill('Ana', 'awp').wait(5).roundEnd('CT');
match.gameOver().wait(4).menu();

say(`plays ${match.map} for ${Math.round((match.nowMs - Date.now()) / 1000)} s`);
await pc.play(match);
say('back in the menu: the app saves the match now');
await setTimeout(10_000);
await recording.stop();
writeTimeline(pc.recordingRoot, recording.startMs, [match]);
await pc.game.close();
say('closed. Quit the app to end.');

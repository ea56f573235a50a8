// What the app takes of the processor while it waits for a game, and beside a match that posts ten times a second.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync, readFileSync } from 'node:fs';
import { setTimeout } from 'node:timers/promises';
import { AppProcess } from '../pretend/app-process.ts';
import { connectPage } from '../pretend/connect-page.ts';
import { MatchScript } from '../pretend/match-script.ts';
import { createPretendPc } from '../pretend/pretend-pc.ts';
import { figure } from './figure.ts';

const seconds = 30;
const postMs = 100;
/** Of the system's counts. */
const tickMs = 10;

/** All that a process and its children have worked, in ms; other programs on the machine don't count here. */
function workOf(group: number | undefined) {
  let ticks = 0;
  for (const pid of readdirSync('/proc').filter((name) => /^\d+$/.test(name))) {
    try {
      const stat = readFileSync(`/proc/${pid}/stat`, 'utf8');
      const fields = stat
        .slice(stat.lastIndexOf(')') + 2)
        .split(' ')
        .map(Number);
      // Its own work, and that of children that have ended.
      if (fields[2] === group) ticks += fields.slice(11, 15).reduce((sum, part) => sum + part);
    } catch {
      // It has ended.
    }
  }
  return ticks * tickMs;
}

async function workPerSecond(group: number | undefined, during: () => Promise<unknown>) {
  const [before, startMs] = [workOf(group), performance.now()];
  await during();
  return ((workOf(group) - before) / (performance.now() - startMs)) * 1000;
}

const pc = await createPretendPc();
const app = new AppProcess({ ...pc, shell: 'browser' });
const { client, close } = await connectPage(app);
client.app.state.subscribe(undefined, {});
// What the app does once after its start.
await setTimeout(20_000);
figure({
  name: 'idle, work a second',
  value: await workPerSecond(app.pid, () => setTimeout(seconds * 1000)),
  unit: 'ms',
});

await pc.game.start();
const match = new MatchScript({ startMs: 0 }).freezeTime().live();
const payload = match.posts.at(-1)!.payload;
/** The state of a fight: something changes with every post, and hardly ever is it an event. */
async function fight(post: (body: typeof payload) => Promise<unknown>) {
  for (let i = 0; i < (seconds * 1000) / postMs; i++) {
    const weapon = { name: 'weapon_ak47', paintkit: 'default', type: 'Rifle', state: 'active', ammo_clip: i % 30 };
    const player = { ...payload.player, weapons: { weapon_0: weapon } } as typeof payload.player;
    await Promise.all([post({ ...payload, player }), setTimeout(postMs)]);
  }
}
const script = `require('http').createServer((request, response) => request.resume().on('end', () => response.end()))
  .listen(0, '127.0.0.1', function () { console.log(this.address().port) })`;
const bare = spawn(process.execPath, ['-e', script], { stdio: ['ignore', 'pipe', 'inherit'], detached: true });
const port = Number(String((await once(bare.stdout, 'data'))[0]));
const postBare = (body: typeof payload) =>
  fetch(`http://127.0.0.1:${port}`, { method: 'POST', body: JSON.stringify(body) }).then((answer) => answer.text());
// Compiled and known by then.
await fight((body) => pc.game.post(body));
figure({
  name: 'beside a match, work a second',
  value: await workPerSecond(app.pid, () => fight((body) => pc.game.post(body))),
  unit: 'ms',
  against: await workPerSecond(bare.pid, () => fight(postBare)),
});
bare.kill();
close();
await app.quit();
await app.end();
await pc.remove();

// How long the game waits for the answer to a post during a match, beside a server that does nothing but answer.
import { once } from 'node:events';
import { Agent, createServer, request } from 'node:http';
import type { AddressInfo } from 'node:net';
import { readFileSync } from 'node:fs';
import { setTimeout } from 'node:timers/promises';
import { AppProcess } from '../pretend/app-process.ts';
import { MatchScript } from '../pretend/match-script.ts';
import { createPretendPc } from '../pretend/pretend-pc.ts';
import { figure, median } from './figure.ts';

const postCount = 1000;

const match = new MatchScript({ startMs: 0 });
// Plays whole rounds until there are enough posts, so the last round may overshoot.
while (match.posts.length < postCount) {
  match.freezeTime().live().dropBomb().pickUpBomb();
  for (let i = 0; i < 5; i++) match.kill('Ana');
  match.plant().defuse().roundEnd('CT');
}
/**
 * Cuts off the surplus and builds the JSON beforehand, so that neither server is charged for it.
 */
const bodies = match.posts.slice(0, postCount).map(({ payload }) => JSON.stringify(payload));

/**
 * One kept connection for each server: the posts reuse it, and the times hold no connecting after
 * the first.
 */
const agent = new Agent({ keepAlive: true, maxSockets: 1 });

async function post(port: number, body: string) {
  const startMs = performance.now();
  const sent = request({ port, host: '127.0.0.1', method: 'POST', agent });
  sent.end(body);
  const [response] = await once(sent, 'response');
  // The body has to be read to its end, even though nobody looks at it. Otherwise the socket would
  // not become free for the next post, which waits for it.
  await once(response.resume(), 'end');
  return performance.now() - startMs;
}

const bare = createServer((message, response) => message.resume().on('end', () => response.end()));
// Port 0 lets the system choose a free one, which is known only once the server listens.
await once(bare.listen(0, '127.0.0.1'), 'listening');
const barePort = (bare.address() as AddressInfo).port;

const pc = await createPretendPc();
const app = new AppProcess({ ...pc, shell: 'browser' });
await app.start((line) => line.includes('http:'));
/**
 * Read after the start, when the app has printed a line with its address. If the file held no such
 * address, the port would be NaN.
 */
const port = Number(/127\.0\.0\.1:(\d+)/.exec(readFileSync(pc.game.configFile, 'utf8'))?.[1]);
const [bareTimes, appTimes]: [number[], number[]] = [[], []];
// Both servers get the same body right after each other, so a busy spell of the machine tends to
// hit both.
for (const body of bodies) {
  bareTimes.push(await post(barePort, body));
  appTimes.push(await post(port, body));
  // The game never posts without a pause.
  await setTimeout(5);
}
agent.destroy();
bare.close();
await app.quit();
await app.end();
await pc.remove();
figure({ name: 'answer to a game-state post', value: median(appTimes), unit: 'ms', against: median(bareTimes) });
// Index 9 is the tenth slowest of 1000 answers, so one answer in 100 took at least that long.
figure({
  name: 'the slowest one of 100 answers',
  value: appTimes.toSorted((a, b) => b - a)[9] ?? Number.NaN,
  unit: 'ms',
});

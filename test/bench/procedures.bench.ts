// A procedure call from the window's side to the main process and back, beside a bare message over the same kind of socket.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { WebSocket } from 'ws';
import { AppProcess } from '../pretend/app-process.ts';
import { connectPage } from '../pretend/connect-page.ts';
import { createPretendPc } from '../pretend/pretend-pc.ts';
import { figure, median } from './figure.ts';

const calls = 2000;
const rounds = 9;
/** Both sides are compiled by then: before, the figure would tell of the compiler. */
const warmingCalls = 50_000;

type Ask = () => Promise<unknown>;

/** Microseconds for one call, with so many on their way at once. */
async function callMicroseconds(ask: Ask, inFlight: number, calls: number) {
  const startMs = performance.now();
  for (let done = 0; done < calls; done += inFlight) await Promise.all(Array.from({ length: inFlight }, ask));
  return ((performance.now() - startMs) * 1000) / calls;
}

const echo = `
  import { WebSocketServer } from 'ws';
  const server = new WebSocketServer({ host: '127.0.0.1', port: 0, perMessageDeflate: false });
  server.on('connection', (socket) => socket.on('message', (bytes) => socket.send(bytes)));
  server.on('listening', () => console.log(server.address().port));
`;
const bare = spawn(process.execPath, ['--input-type=module', '-e', echo], { stdio: ['ignore', 'pipe', 'inherit'] });
const [port] = await once(bare.stdout, 'data');
const socket = new WebSocket(`ws://127.0.0.1:${String(port).trim()}`);
await once(socket, 'open');
const waiting: (() => void)[] = [];
socket.on('message', () => waiting.shift()?.());
const askBare: Ask = () =>
  new Promise<void>((resolve) => {
    waiting.push(resolve);
    socket.send(Buffer.alloc(64));
  });

const pc = await createPretendPc();
const app = new AppProcess({ ...pc, shell: 'browser' });
const page = await connectPage(app);
const askApp: Ask = () => page.client.app.version.query();

for (const inFlight of [1, 100]) {
  const [own, against]: [number[], number[]] = [[], []];
  for (const ask of [askApp, askBare]) await callMicroseconds(ask, inFlight, warmingCalls);
  for (let round = 0; round < rounds; round++) {
    own.push(await callMicroseconds(askApp, inFlight, calls));
    against.push(await callMicroseconds(askBare, inFlight, calls));
  }
  const name = inFlight === 1 ? 'procedure call, one after another' : `procedure call, ${inFlight} in flight`;
  figure({ name, value: median(own), unit: 'µs', against: median(against) });
}

socket.close();
bare.kill();
page.close();
await app.quit();
await app.end();
await pc.remove();

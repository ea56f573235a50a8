import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { isAlive } from '../processes/is-alive.ts';

/** Who runs with a profile, and where a second start reaches it. */
type Holder = { pid: number; port: number; token: string };

export type ProfileLock = { release(): void };

type Options = {
  profile: string;
  /** What this start was asked to do; a running app is asked to do it instead. */
  args: readonly string[];
  onSecondStart(args: string[]): void;
};

const answerWaitMs = 10_000;

/** One app a profile: two would overwrite each other's files. Answers nothing when another one runs and has taken over. */
export async function lockProfile({ profile, args, onSecondStart }: Options): Promise<ProfileLock | undefined> {
  const file = join(profile, 'running.json');
  await mkdir(profile, { recursive: true });
  const token = randomBytes(24).toString('base64url');
  const server = createServer((socket) => {
    void readLine(socket).then((line) => {
      const start = parse<{ token: string; args: string[] }>(line);
      if (start?.token !== token) return socket.destroy();
      socket.end('taken\n');
      onSecondStart(start.args);
    });
  });
  server.listen(0, '127.0.0.1').unref();
  await once(server, 'listening');
  const own: Holder = { pid: process.pid, port: (server.address() as AddressInfo).port, token };

  for (let replaced = false; ; replaced = true) {
    if (await create(file, own)) {
      // Two starts may have found the same dead holder: the later one's file counts.
      if (replaced) await pause(50);
      if (!replaced || (await readHolder(file))?.token === token) break;
    }
    const holder = await readHolder(file);
    if (holder && (await handOver(holder, args))) {
      server.close();
      return undefined;
    }
    await rm(file, { force: true });
  }
  return {
    release() {
      server.close();
      rmSync(file, { force: true });
    },
  };
}

async function create(file: string, holder: Holder) {
  try {
    await writeFile(file, JSON.stringify(holder), { flag: 'wx', mode: 0o600 });
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    return false;
  }
}

async function readHolder(file: string) {
  for (let tries = 0; tries < 5; tries++) {
    const holder = parse<Holder>(await readFile(file, 'utf8').catch(() => ''));
    if (holder) return holder;
    // Another start may be writing it just now.
    await pause(20);
  }
  return undefined;
}

/** False when nobody is there any more: the app was killed, and its id or port may belong to another program now. */
async function handOver({ pid, port, token }: Holder, args: readonly string[]) {
  if (!isAlive(pid)) return false;
  const socket = connect(port, '127.0.0.1');
  let silent = false;
  socket.setTimeout(answerWaitMs, () => {
    silent = true;
    socket.destroy();
  });
  socket.write(`${JSON.stringify({ token, args })}\n`);
  const answer = await readLine(socket);
  if (silent) throw new Error(`Tolvanex already runs (process ${pid}), but it does not answer.`);
  return answer === 'taken';
}

/** The first line, or nothing when the other side ends, fails or sends too much. */
function readLine(socket: Socket): Promise<string> {
  return new Promise((resolve) => {
    let text = '';
    socket.setEncoding('utf8');
    socket.on('data', (chunk) => {
      text += chunk;
      const end = text.indexOf('\n');
      if (end >= 0) resolve(text.slice(0, end));
      else if (text.length > 65_536) socket.destroy();
    });
    socket.on('error', () => {});
    socket.on('close', () => resolve(''));
  });
}

function parse<T>(text: string): T | undefined {
  try {
    return JSON.parse(text) as T;
  } catch {
    return undefined;
  }
}

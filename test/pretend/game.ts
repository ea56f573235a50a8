import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { copyFileSync, existsSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { createServer, type AddressInfo } from 'node:net';
import { dirname, join } from 'node:path';
import type { Readable } from 'node:stream';
import type { GamePayload } from './game-payload.ts';

const windows = process.platform === 'win32';

async function freePort() {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  server.close();
  return port;
}

/** The game: its folder, a process under its own name, and the posts of its state. */
export class PretendGame {
  readonly folder: string;
  /** Where the app installs its config for game-state posts. */
  readonly configFile: string;
  /** No other process on the machine has this name. Linux cuts names after 15 letters. */
  readonly processName = `cs2-${Math.random().toString(16).slice(2, 10)}${windows ? '.exe' : ''}`;
  private readonly program: string;
  private process: ChildProcess | undefined;
  private port: string | undefined;

  constructor(folder: string) {
    this.folder = folder;
    this.configFile = join(folder, 'game/csgo/cfg/gamestate_integration_tolvanex.cfg');
    this.program = join(folder, 'game/bin/win64', this.processName);
  }

  /** The installed config names a free port, so that many pretend games run side by side. */
  async install() {
    for (const file of [this.configFile, this.program]) mkdirSync(dirname(file), { recursive: true });
    writeFileSync(join(dirname(this.program), 'cs2.exe'), '');
    writeFileSync(this.configFile, `"Tolvanex"\n{\n\t"uri" "http://127.0.0.1:${await freePort()}"\n}\n`);
    if (windows) copyFileSync(process.execPath, this.program);
    else symlinkSync(process.execPath, this.program);
  }

  get pid() {
    return this.process?.pid;
  }

  /** Starts the game, which reads its configs now and never again. */
  async start() {
    // It lives as long as its standard input is open: never longer than this process.
    const script = 'process.title = process.argv[1]; process.stdin.resume(); console.log("running")';
    this.process = spawn(this.program, ['-e', script, this.processName], { stdio: ['pipe', 'pipe', 'inherit'] });
    await once(this.process.stdout as Readable, 'data');
    const config = existsSync(this.configFile) ? readFileSync(this.configFile, 'utf8') : '';
    this.port = /"uri"\s+"http:\/\/[^":/]+:(\d+)/.exec(config)?.[1];
  }

  async close() {
    const running = this.process;
    this.process = undefined;
    if (!running || running.exitCode !== null || running.signalCode !== null) return;
    const exit = once(running, 'exit');
    running.kill('SIGKILL');
    await exit;
  }

  /** Posts like the game, which doesn't mind when nobody listens. Answers the HTTP status, 0 without one. */
  async post(payload: GamePayload) {
    if (!this.process) throw new Error('Only a running game posts its state');
    return fetch(`http://127.0.0.1:${this.port}/`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(payload),
    }).then(
      async (response) => {
        await response.arrayBuffer();
        return response.status;
      },
      () => 0,
    );
  }
}

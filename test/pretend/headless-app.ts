import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { createTRPCClient } from '@trpc/client';
import { portLink } from '../../src/components/app/rpc/port-link.ts';
import type { Procedures } from '../../src/node/rpc/router.ts';
import type { Port } from '../../src/shared/rpc/port.ts';

const entry = join(import.meta.dirname, '../../dist/node/headless.js');

type Options = {
  /** The profile folder; it outlives restarts. */
  profile: string;
  /** What the app sees of the machine, such as a pretend PC's `env`. */
  env?: Record<string, string>;
};

/** The built app without a window, driven over JSON lines. */
export class HeadlessApp {
  /** What the app wrote to its log, over all its runs. */
  readonly log: string[] = [];
  private readonly options: Options;
  private child: ChildProcess | undefined;
  private onMessage = (_message: unknown) => {};
  private onState = (_open: boolean) => {};
  /** Every procedure, typed. Queries and subscriptions go on after a restart. */
  readonly rpc = createTRPCClient<Procedures>({ links: [portLink(this.createPort())] });

  constructor(options: Options) {
    this.options = options;
  }

  async start() {
    const { profile, env } = this.options;
    const child = spawn(process.execPath, ['--enable-source-maps', entry], {
      env: { ...process.env, TOLVANEX_PROFILE: profile, ...env },
      stdio: 'pipe',
      // A group of its own: `end` also reaches what a killed app left running.
      detached: process.platform !== 'win32',
    });
    this.child = child;
    child.stdin.on('error', () => {});
    createInterface(child.stderr).on('line', (line) => this.log.push(line));
    const lines = createInterface(child.stdout);
    child.once('exit', () => this.onState(false));
    await new Promise<void>((resolve, reject) => {
      child.once('error', reject);
      child.once('exit', () => reject(new Error(`The app ended before it was ready:\n${this.log.join('\n')}`)));
      lines.on('line', (line) => {
        const message = JSON.parse(line) as { kind: string };
        if (message.kind !== 'ready') return this.onMessage(message);
        resolve();
        this.onState(true);
      });
    });
  }

  /** Sets the app's wall clock, which runs on from there. Durations and timers stay real. */
  async setClock(now: number) {
    this.send({ now });
    // Lines are read in order: once this is answered, the clock is set.
    await this.rpc.app.version.query();
  }

  /** As a power cut would end it: nothing is written any more. */
  async kill() {
    await this.ended(() => this.child?.kill('SIGKILL'));
  }

  /** Quits in order and answers the exit code. */
  async quit() {
    await this.ended(() => this.child?.stdin?.end());
    return this.child?.exitCode;
  }

  /** Ends whatever is left, programs of a killed app too. For the end of a test. */
  async end() {
    const pid = this.child?.pid;
    await this.kill();
    try {
      if (pid && process.platform !== 'win32') process.kill(-pid, 'SIGKILL');
    } catch {
      // Nothing was left.
    }
  }

  private async ended(stop: () => void) {
    const { child } = this;
    if (!child || child.exitCode !== null || child.signalCode !== null) return;
    const exit = once(child, 'exit');
    stop();
    await exit;
  }

  private send(message: unknown) {
    this.child?.stdin?.write(`${JSON.stringify(message)}\n`);
  }

  private createPort(): Port {
    return {
      post: (message) => this.send(message),
      onMessage: (listener) => void (this.onMessage = listener),
      onState: (listener) => void (this.onState = listener),
    };
  }
}

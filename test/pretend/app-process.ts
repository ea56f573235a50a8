import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { createInterface } from 'node:readline';

export type AppOptions = {
  /** The profile folder; it outlives restarts. */
  profile: string;
  /** What the app sees of the machine, such as a pretend PC's `env`. */
  env?: Record<string, string>;
  /** Arguments of the start, such as a `tolvanex:` link. */
  args?: string[];
};

type Shell = 'browser' | 'headless' | 'electron';

/** The built app, in one of its shells, as a process that can be started again and again. */
export class AppProcess {
  /** What the app wrote to its log, over all its runs. */
  readonly log: string[] = [];
  private readonly options: AppOptions & { shell: Shell };
  private child: ChildProcess | undefined;

  constructor(options: AppOptions & { shell: Shell }) {
    this.options = options;
  }

  /** Resolves when a line of output answers true. */
  async start(onLine: (line: string) => boolean, onExit = () => {}) {
    const { shell, profile, env, args = [] } = this.options;
    const entry = join(import.meta.dirname, `../../dist/node/${shell}.js`);
    const child = spawn(process.execPath, ['--enable-source-maps', entry, ...args], {
      env: { ...process.env, TOLVANEX_PROFILE: profile, TOLVANEX_NO_WINDOW: '1', ...env },
      stdio: 'pipe',
      // A group of its own: `end` also reaches what a killed app left running.
      detached: process.platform !== 'win32',
    });
    this.child = child;
    child.stdin.on('error', () => {});
    createInterface(child.stderr).on('line', (line) => this.log.push(line));
    child.once('exit', onExit);
    await new Promise<void>((resolve, reject) => {
      child.once('error', reject);
      child.once('close', () => reject(new Error(`The app ended before it was ready:\n${this.log.join('\n')}`)));
      createInterface(child.stdout).on('line', (line) => onLine(line) && resolve());
    });
  }

  /** Its workers and programs are in the process group of this id. */
  get pid() {
    return this.child?.pid;
  }

  write(text: string) {
    this.child?.stdin?.write(text);
  }

  /** As a power cut would end it: nothing is written any more. */
  async kill() {
    await this.ended((child) => child.kill('SIGKILL'));
  }

  /** Quits in order and answers the exit code. */
  async quit() {
    await this.ended((child) => (this.options.shell === 'headless' ? child.stdin?.end() : child.kill('SIGTERM')));
    return this.child?.exitCode;
  }

  /** Ends whatever is left, programs of a killed app too. For the end of a test. */
  async end() {
    await this.kill();
    try {
      if (this.child?.pid && process.platform !== 'win32') process.kill(-this.child.pid, 'SIGKILL');
    } catch {
      // Nothing was left.
    }
  }

  /** Lines of the log that tell of a fault. */
  get errors() {
    return this.log.filter((line) => /^\S+Z error\b/.test(line));
  }

  private async ended(stop: (child: ChildProcess) => void) {
    const { child } = this;
    if (!child || child.exitCode !== null || child.signalCode !== null) return;
    const exit = once(child, 'exit');
    stop(child);
    await exit;
  }
}

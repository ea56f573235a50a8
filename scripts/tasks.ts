// The project's commands, under its own Node with all packages there.
import { spawn, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, globSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { env, root, run } from './setup.js';

const [command = 'start', ...args] = process.argv.slice(2);
const builtStamp = join(root, 'dist', '.built');

/** Changes with every file that the build reads: its name, size and time. */
function sourceStamp() {
  const files = globSync(['src/**/*', 'native/**/*', '*.{json,ts}'], { cwd: root }).toSorted();
  const hash = createHash('sha256');
  for (const file of files) {
    const { size, mtimeMs } = statSync(join(root, file));
    hash.update(`${file}|${size}|${mtimeMs}\n`);
  }
  return hash.digest('hex');
}

export function build() {
  const stamp = sourceStamp();
  if (existsSync(builtStamp) && readFileSync(builtStamp, 'utf8') === stamp) return;
  run('vite', ['build', '--app']);
  mkdirSync(dirname(builtStamp), { recursive: true });
  writeFileSync(builtStamp, stamp);
}

/** Runs until the program ends and ends with its code; Ctrl+C reaches the program itself, which quits in order. */
function become(program: string, programArgs: string[]) {
  const child = spawn(program, programArgs, { cwd: root, env, stdio: 'inherit' });
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => child.kill(signal));
  child.on('exit', (code, signal) => process.exit(signal ? 1 : (code ?? 1)));
}

const electronFolder = join(root, 'node_modules', 'electron');
const electronRefused = join(electronFolder, '.no-download');

/** The Electron program, fetched at the first start; a machine that can't fetch it is asked only once. */
function electronProgram() {
  const pathFile = join(electronFolder, 'path.txt');
  if (!existsSync(pathFile) && !existsSync(electronRefused)) {
    const { status } = spawnSync('node', [join(electronFolder, 'install.js')], {
      env,
      stdio: 'ignore',
      timeout: 300_000,
    });
    if (status !== 0) writeFileSync(electronRefused, '');
  }
  return existsSync(pathFile) ? join(electronFolder, 'dist', readFileSync(pathFile, 'utf8')) : undefined;
}

const node = (entry: string, ...rest: string[]) => become('node', ['--enable-source-maps', entry, ...rest]);

const tasks: Record<string, () => void> = {
  build,
  start() {
    build();
    const electron = electronProgram();
    if (electron) become(electron, ['.', ...args]);
    else node('dist/node/browser.js', ...args);
  },
  headless() {
    build();
    node('dist/node/headless.js', ...args);
  },
  dev: () => node('scripts/dev.ts', ...args),
  pretend() {
    build();
    node('test/pretend/main.ts', ...args);
  },
  bench() {
    build();
    node('test/bench/main.ts', ...args);
  },
  test() {
    run('tsc', []);
    run('oxlint', ['--deny-warnings']);
    build();
    run('vitest', ['run', ...args]);
  },
};

const task = tasks[command];
if (!task) {
  console.error(`There is no command "${command}". Choose one of: ${Object.keys(tasks).join(', ')}`);
  process.exit(1);
}
task();

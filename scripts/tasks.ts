// The project's commands, under its own Node with all packages there.
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import build from './build.ts';
import { become, env, root, runTool } from './setup.js';

const [command = 'start', ...args] = process.argv.slice(2);

const electronFolder = join(root, 'node_modules', 'electron');
const electronRefused = join(electronFolder, '.no-download');

/** On Linux, Electron neither starts without a screen nor as root. The browser shell does. */
const canElectronStart =
  process.platform !== 'linux' ||
  (process.getuid?.() !== 0 && Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY));

/** The Electron program, fetched at the first start; a machine that can't fetch it is asked only once. */
function electronProgram() {
  if (!canElectronStart) return undefined;
  const pathFile = join(electronFolder, 'path.txt');
  if (!existsSync(pathFile) && !existsSync(electronRefused)) {
    console.error('Fetching Electron…');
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
    runTool('tsc', []);
    runTool('oxlint', ['--deny-warnings']);
    build();
    runTool('vitest', ['run', ...args]);
  },
};

const task = tasks[command];
if (!task) {
  console.error(`There is no command "${command}". Choose one of: ${Object.keys(tasks).join(', ')}`);
  process.exit(1);
}
task();

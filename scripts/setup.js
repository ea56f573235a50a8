// Runs on whatever Node the machine has, before any package is there: plain JavaScript, no imports from npm.
import { spawn, spawnSync } from 'node:child_process';
import { copyFileSync, existsSync, lstatSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = fileURLToPath(new URL('..', import.meta.url));
const modules = join(root, 'node_modules');
const lock = join(root, 'package-lock.json');
const installedLock = join(modules, '.installed-lock.json');

/** The project's own Node comes first on the path, so that `node` means the same everywhere. */
export const env = {
  ...process.env,
  PATH: [join(modules, 'node', 'bin'), join(modules, '.bin'), process.env.PATH].join(delimiter),
  // Whatever starts again and again is compiled once.
  NODE_COMPILE_CACHE: join(modules, '.cache', 'compiled'),
};

/** Standard output belongs to the command that follows: a program may be reading it. */
export const toStandardError = { stdio: ['inherit', 2, 2] };

/** Runs a program to its end; a failure ends this process with the same code. */
export function run(program, args, options = {}) {
  const { status, signal, error } = spawnSync(program, args, { cwd: root, env, stdio: 'inherit', ...options });
  if (error) console.error(`Could not start ${program}: ${error.message}`);
  if (status !== 0) process.exit(signal ? 1 : (status ?? 1));
}

/** Runs a package's command, a script for Node: by its name alone, only a shell could start it on Windows. */
export function runTool(name, args, options = {}) {
  const folder = join(modules, name === 'tsc' ? 'typescript' : name);
  const { bin } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));
  run('node', [join(folder, bin[name]), ...args], options);
}

/** Runs a program in this one's place and ends with its code. */
export function become(program, args) {
  const child = spawn(program, args, { cwd: root, env, stdio: 'inherit' });
  // Ctrl+C reaches every program of the terminal: this one stays until the app has quit in order.
  process.on('SIGINT', () => {});
  process.on('SIGTERM', () => child.kill());
  // npm ends only the shell between it and this process.
  const parent = process.ppid;
  setInterval(() => process.ppid === parent || child.kill(), 1000);
  child.on('error', ({ message }) => console.error(`Could not start ${program}: ${message}`));
  child.on('close', (code) => process.exit(code ?? 1));
}

const changedMs = (file) => statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0;

const busyFile = join(root, 'tmp', 'setup.pid');

/** Longer than any step takes. */
const longestStepMs = 10 * 60_000;

/** Whether the program that is at work here still runs: one that was killed leaves its file behind. */
function isBusy() {
  try {
    const id = Number(readFileSync(busyFile, 'utf8'));
    const ageMs = Date.now() - changedMs(busyFile);
    // It has only just begun to write.
    if (!id) return ageMs < 1000;
    // After a restart another program may have its id, in a container even this one.
    return id !== process.pid && ageMs < longestStepMs && process.kill(id, 0);
  } catch (error) {
    // A file that has gone by now may be the next one's in a moment: it isn't to be removed.
    return error.code !== 'ESRCH';
  }
}

/** Two starts at once would install and build over each other: the later one waits for the earlier. */
export function doOnce(isDone, work) {
  if (isDone()) return;
  mkdirSync(join(root, 'tmp'), { recursive: true });
  for (let waits = 0; ; waits++) {
    try {
      writeFileSync(busyFile, String(process.pid), { flag: 'wx' });
      break;
    } catch (error) {
      if (error.code !== 'EEXIST') throw error;
    }
    if (!isBusy()) rmSync(busyFile, { force: true });
    else if (waits === 0) console.error('Another start is at work here. Waiting for it…');
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 200);
  }
  const leave = () => rmSync(busyFile, { force: true });
  // A step that fails ends this process at once.
  process.once('exit', leave);
  if (!isDone()) work();
  process.off('exit', leave);
  leave();
}

function arePackagesInstalled() {
  // A linked folder is looked after where it lies.
  if (lstatSync(modules, { throwIfNoEntry: false })?.isSymbolicLink()) return true;
  if (existsSync(installedLock) && readFileSync(lock).equals(readFileSync(installedLock))) return true;
  // Installed by hand since the lock file last changed.
  return changedMs(join(modules, '.package-lock.json')) > changedMs(lock);
}

export const installPackages = () =>
  doOnce(arePackagesInstalled, () => {
    const isWindows = process.platform === 'win32';
    // Windows deletes no program that runs, and npm starts this one with the Node that lies among the packages.
    if (isWindows && process.execPath.toLowerCase().startsWith(modules.toLowerCase())) {
      console.error('The packages have changed. Run this once, then start again:\n\n  npm ci\n');
      process.exit(1);
    }
    console.error('Installing packages…');
    run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {
      ...toStandardError,
      // On Windows npm is a script, which only a shell starts; the arguments are fixed.
      shell: isWindows,
    });
    copyFileSync(lock, installedLock);
  });

const onPath = (names) =>
  (process.env.PATH ?? '').split(delimiter).some((folder) => names.some((name) => existsSync(join(folder, name))));

const programs = [
  { packageName: 'ffmpeg', needed: () => !process.env.TOLVANEX_FFMPEG_PATH && !onPath(['ffmpeg', 'ffmpeg.exe']) },
  {
    packageName: 'chromium',
    needed: () => process.platform === 'linux' && !onPath(['chromium', 'google-chrome', 'microsoft-edge']),
  },
];

/** FFmpeg and a browser come from the system. */
export function installPrograms() {
  const missing = programs.filter(({ needed }) => needed()).map(({ packageName }) => packageName);
  if (missing.length === 0) return;
  const debian = existsSync('/usr/bin/apt-get');
  if (debian && process.getuid?.() === 0) {
    console.error(`Installing ${missing.join(' and ')}…`);
    const quiet = { stdio: ['ignore', 'ignore', 'inherit'], env: { ...env, DEBIAN_FRONTEND: 'noninteractive' } };
    run('apt-get', ['update', '-qq'], quiet);
    run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...missing], quiet);
    return;
  }
  const names = missing.join(' ');
  const command = debian
    ? `sudo apt-get install -y ${names}`
    : process.platform === 'win32'
      ? 'winget install Gyan.FFmpeg'
      : process.platform === 'darwin'
        ? `brew install ${names}`
        : `install ${names} with your system's package manager`;
  console.error(`Tolvanex needs ${missing.join(' and ')}. Run this once, then start again in a new terminal:\n`);
  console.error(`  ${command}\n`);
  process.exit(1);
}

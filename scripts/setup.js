// Runs on whatever Node the machine has, before any package is there: plain JavaScript, no imports from npm.
import { spawnSync } from 'node:child_process';
import { copyFileSync, existsSync, readFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = fileURLToPath(new URL('..', import.meta.url));
const lock = join(root, 'package-lock.json');
const installedLock = join(root, 'node_modules', '.installed-lock.json');

/** The project's own Node comes first on the path, so that `node` means the same everywhere. */
export const env = {
  ...process.env,
  PATH: [join(root, 'node_modules', '.bin'), process.env.PATH].join(delimiter),
};

/** Runs a program to its end; a failure ends this process with the same code. */
export function run(program, args, options = {}) {
  const { status, signal, error } = spawnSync(program, args, { cwd: root, env, stdio: 'inherit', ...options });
  if (error) console.error(`Could not start ${program}: ${error.message}`);
  if (status !== 0) process.exit(signal ? 1 : (status ?? 1));
}

export function installPackages() {
  const upToDate = existsSync(installedLock) && readFileSync(lock).equals(readFileSync(installedLock));
  if (upToDate) return;
  console.log('Installing packages…');
  // On Windows npm is a script, which only a shell starts; the arguments are fixed.
  run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], { shell: process.platform === 'win32' });
  copyFileSync(lock, installedLock);
}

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
    console.log(`Installing ${missing.join(' and ')}…`);
    const quiet = { stdio: ['ignore', 'ignore', 'inherit'], env: { ...env, DEBIAN_FRONTEND: 'noninteractive' } };
    run('apt-get', ['update', '-qq'], quiet);
    run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...missing], quiet);
    return;
  }
  const command = debian
    ? `sudo apt-get install -y ${missing.join(' ')}`
    : process.platform === 'win32'
      ? 'winget install Gyan.FFmpeg'
      : `install ${missing.join(' and ')} with your system's package manager`;
  console.error(`Tolvanex needs ${missing.join(' and ')}. Run this once, then start again:\n\n  ${command}\n`);
  process.exit(1);
}

/*
 * Finds the running game and the path of its executable. On Windows the scan asks tasklist,
 * elsewhere it reads /proc, and both end in the same ProcessScan, whose pid is null when nothing
 * matches. The path lookup exists for Windows only and goes through PowerShell, by pid when there
 * is a usable one and by name otherwise.
 */
import { readdir, readFile } from 'node:fs/promises';
import { win32 } from 'node:path';
import { powerShellText, runPowerShell, runProgram } from '../../../processes/windows-programs.ts';
import type { ProcessScan } from './process-watcher.ts';

const windows = process.platform === 'win32';

/** A second name lets a test watch a process of its own. */
const gameProcessName = process.env.TOLVANEX_GAME_PROCESS || (windows ? 'cs2.exe' : 'cs2');

const found = (pid: number | undefined): ProcessScan => ({ pid: pid ?? null, running: pid !== undefined });

export const scanForGame = (name = gameProcessName): Promise<ProcessScan> =>
  windows ? scanWindows(name) : scanProcFolder(name);

async function scanWindows(name: string): Promise<ProcessScan> {
  // /NH leaves out the header, so a match is a line that starts like "cs2.exe","4321" and its
  // second field is the pid.
  const list = await runProgram('tasklist.exe', ['/FI', `IMAGENAME eq ${name}`, '/FO', 'CSV', '/NH']);
  // Without a match it prints a sentence in the user's language.
  const [, pid] = /^"[^"]*","(\d+)"/m.exec(list) ?? [];
  return found(pid === undefined ? undefined : Number(pid));
}

async function scanProcFolder(name: string): Promise<ProcessScan> {
  const pids = (await readdir('/proc')).filter((entry) => /^\d+$/.test(entry));
  // A process can end before its name is read: it then counts as nameless, and names stays in step
  // with pids.
  const names = await Promise.all(pids.map((pid) => readFile(`/proc/${pid}/comm`, 'utf8').catch(() => '')));
  const pid = pids[names.findIndex((found) => found.trimEnd() === name)];
  return found(pid === undefined ? undefined : Number(pid));
}

/** Where the running game was started from; null when nobody can tell. */
export async function gameExecutablePath(
  pid?: number | null,
  run = runProgram,
  platform = process.platform,
): Promise<string | null> {
  if (platform !== 'win32') return null;
  // The pid goes into the command unquoted, so anything but a positive whole number falls back to
  // the name.
  const isPid = typeof pid === 'number' && Number.isInteger(pid) && pid > 0;
  const name = gameProcessName.replace(/\.exe$/i, '');
  const [query, filter] = isPid
    ? [`Get-Process -Id ${pid}`, `ProcessId=${pid}`]
    : [`Get-Process -Name ${powerShellText(name)}`, `Name='${name}.exe'`];
  const command = [
    `$path = (${query} -ErrorAction SilentlyContinue | Select-Object -First 1).Path`,
    `if (-not $path) { $path = (Get-CimInstance Win32_Process -Filter "${filter}" | Select-Object -First 1).ExecutablePath }`,
    '$path',
  ].join('; ');
  const output = await runPowerShell(run, command).catch(() => '');
  const path = output.split(/\r?\n/).find((line) => win32.isAbsolute(line.trim()));
  return path?.trim() ?? null;
}

import { execFile } from 'node:child_process';
import { join, resolve } from 'node:path';

/** Runs a program of Windows without a window and answers what it printed; rejects when it fails. */
export type RunProgram = (program: string, args: readonly string[], timeLimitMs?: number) => Promise<string>;

const windowsFolder = process.env.SystemRoot ?? 'C:\\Windows';

/** By its name alone, Windows would first look for a program in the folder that the app was started from. */
const systemProgram = (program: string) => resolve(windowsFolder, 'System32', program);

export const explorer = join(windowsFolder, 'explorer.exe');
export const openAddress = systemProgram('rundll32.exe');
export const powerShell = systemProgram('WindowsPowerShell\\v1.0\\powershell.exe');

export const runProgram: RunProgram = (program, args, timeout = 5000) =>
  new Promise((resolve, reject) => {
    const options = { timeout, windowsHide: true, encoding: 'utf8' } as const;
    const child = execFile(systemProgram(program), args, options, (error, output) =>
      error ? reject(error) : resolve(output),
    );
    child.stdin?.end();
  });

/** Beside a game that loads, it takes seconds to start. */
const powerShellLimitMs = 15_000;

/** Output that keeps umlauts whatever the system's code page is. */
export const runPowerShell = (run: RunProgram, command: string) => {
  const utf8 = '[Console]::OutputEncoding = [Text.Encoding]::UTF8';
  const args = ['-NoProfile', '-NonInteractive', '-Command', `${utf8}; ${command}`];
  return run(powerShell, args, powerShellLimitMs);
};

/** A text as PowerShell reads it whole. */
export const powerShellText = (text: string) => `'${text.replaceAll("'", "''")}'`;

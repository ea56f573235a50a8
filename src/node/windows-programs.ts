import { execFile } from 'node:child_process';
import { join } from 'node:path';

/** Runs a program of Windows without a window and answers what it printed; rejects when it fails. */
export type RunProgram = (program: string, args: readonly string[], timeLimitMs?: number) => Promise<string>;

export const runProgram: RunProgram = (program, args, timeout = 5000) =>
  new Promise((resolve, reject) => {
    // By its name alone, Windows would first look for it in the folder that the app was started from.
    const path = join(process.env.SystemRoot ?? 'C:\\Windows', 'System32', program);
    const options = { timeout, windowsHide: true, encoding: 'utf8' } as const;
    const child = execFile(path, args, options, (error, output) => (error ? reject(error) : resolve(output)));
    child.stdin?.end();
  });

/** Output that keeps umlauts whatever the system's code page is. */
export const runPowerShell = (run: RunProgram, command: string, timeLimitMs?: number) => {
  const utf8 = '[Console]::OutputEncoding = [Text.Encoding]::UTF8';
  const args = ['-NoProfile', '-NonInteractive', '-Command', `${utf8}; ${command}`];
  return run('WindowsPowerShell\\v1.0\\powershell.exe', args, timeLimitMs);
};

/** A text as PowerShell reads it whole. */
export const powerShellText = (text: string) => `'${text.replaceAll("'", "''")}'`;

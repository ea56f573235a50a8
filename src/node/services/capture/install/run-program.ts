import { execFile } from 'node:child_process';

/** Runs a program of Windows without a window and answers what it printed; rejects when it fails. */
export type RunProgram = (program: string, args: readonly string[]) => Promise<string>;

const timeLimitMs = 5000;

export const runProgram: RunProgram = (program, args) =>
  new Promise((resolve, reject) => {
    const options = { timeout: timeLimitMs, windowsHide: true, encoding: 'utf8' } as const;
    const child = execFile(program, args, options, (error, output) => (error ? reject(error) : resolve(output)));
    child.stdin?.end();
  });

/** Output that keeps umlauts whatever the system's code page is. */
export const runPowerShell = (run: RunProgram, command: string) =>
  run('powershell.exe', [
    '-NoProfile',
    '-NonInteractive',
    '-Command',
    `[Console]::OutputEncoding = [Text.Encoding]::UTF8; ${command}`,
  ]);

/** A text as PowerShell reads it whole. */
export const powerShellText = (text: string) => `'${text.replaceAll("'", "''")}'`;

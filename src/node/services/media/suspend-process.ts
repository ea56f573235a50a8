/*
 * Pauses and resumes another process by its id. Both exports go through one helper, which sends a
 * signal or, on Windows, runs a PowerShell script that calls into ntdll. A failure on either path
 * comes back as false, not as a rejection.
 */
import { execFile } from 'node:child_process';
import { join } from 'node:path';
import { promisify } from 'node:util';

/** Each answers whether the process took it. */
export const suspendProcess = (pid: number) => signalOrCall(pid, 'SIGSTOP', 'NtSuspendProcess');
export const resumeProcess = (pid: number) => signalOrCall(pid, 'SIGCONT', 'NtResumeProcess');

async function signalOrCall(pid: number, signal: NodeJS.Signals, call: string): Promise<boolean> {
  try {
    if (process.platform !== 'win32') return process.kill(pid, signal);
    // The script exits with the call's status. `execFile` rejects on a nonzero exit code or the
    // timeout, so the next line is reached only after status 0.
    await promisify(execFile)(powershell(), ['-NoProfile', '-NonInteractive', '-Command', windowsScript(pid, call)], {
      windowsHide: true,
      timeout: 15_000,
    });
    return true;
  } catch {
    return false;
  }
}

const powershell = () =>
  join(process.env.SystemRoot ?? 'C:\\Windows', 'System32', 'WindowsPowerShell', 'v1.0', 'powershell.exe');

/** Windows has no signal for this, only a call that no command of its own reaches. */
const windowsScript = (pid: number, call: string) => `
$ErrorActionPreference = 'Stop'
$ntdll = Add-Type -PassThru -Name Ntdll -Namespace Tolvanex -MemberDefinition \
'[DllImport("ntdll.dll")] public static extern int ${call}(IntPtr process);'
exit $ntdll::${call}((Get-Process -Id ${pid}).Handle)`;

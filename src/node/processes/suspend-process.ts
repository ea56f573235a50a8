import { runPowerShell, runProgram } from './windows-programs.ts';

/** Each answers whether the process took it. */
export const suspendProcess = (pid: number) => signalOrCall(pid, 'SIGSTOP', 'NtSuspendProcess');
export const resumeProcess = (pid: number) => signalOrCall(pid, 'SIGCONT', 'NtResumeProcess');

async function signalOrCall(pid: number, signal: NodeJS.Signals, call: string): Promise<boolean> {
  try {
    if (process.platform !== 'win32') return process.kill(pid, signal);
    await runPowerShell(runProgram, windowsScript(pid, call));
    return true;
  } catch {
    return false;
  }
}

/** Windows has no signal for this, only a call that no command of its own reaches. */
const windowsScript = (pid: number, call: string) => `
$ErrorActionPreference = 'Stop'
$ntdll = Add-Type -PassThru -Name Ntdll -Namespace Tolvanex -MemberDefinition \
'[DllImport("ntdll.dll")] public static extern int ${call}(IntPtr process);'
exit $ntdll::${call}((Get-Process -Id ${pid}).Handle)`;

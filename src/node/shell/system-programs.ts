import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { dirname } from 'node:path';
import { promisify } from 'node:util';
import { explorer, openAddress, powerShell } from '../processes/windows-programs.ts';

type Start = [program: string, args: string[]];

/** Starts a program that outlives the app; a missing one is an error. */
async function start([program, args]: Start, verbatim = false) {
  const child = spawn(program, args, { detached: true, stdio: 'ignore', windowsVerbatimArguments: verbatim });
  await once(child, 'spawn');
  child.unref();
}

const platform = process.platform;

/** Opens a web address in the user's browser. */
export async function openInBrowser(address: string) {
  const url = URL.parse(address);
  if (url?.protocol !== 'https:') throw new Error('Only https addresses open outside the app.');
  if (platform === 'win32') return start([openAddress, ['url.dll,FileProtocolHandler', url.href]]);
  return start([platform === 'darwin' ? 'open' : 'xdg-open', [url.href]]);
}

/** Opens the file's folder with the file chosen, where the system can. */
export async function showInFileManager(path: string) {
  // Explorer wants the quotes after the comma; no Windows path holds one.
  if (platform === 'win32') return start([explorer, [`/select,"${path}"`]], true);
  return start(platform === 'darwin' ? ['open', ['-R', path]] : ['xdg-open', [dirname(path)]]);
}

/** Puts files on the Windows clipboard as if copied in the Explorer. */
export async function copyFilesToClipboard(paths: readonly string[]): Promise<boolean> {
  if (platform !== 'win32') return false;
  // The paths travel beside the command, never inside it; no Windows path holds a bar.
  const command = "Set-Clipboard -LiteralPath ($env:TOLVANEX_COPIED_FILES -split '\\|')";
  try {
    const copying = promisify(execFile)(powerShell, ['-NoProfile', '-NonInteractive', '-STA', '-Command', command], {
      env: { ...process.env, TOLVANEX_COPIED_FILES: paths.join('|') },
      windowsHide: true,
      timeout: 15_000,
    });
    // Else it would wait for more to do.
    copying.child.stdin?.end();
    await copying;
    return true;
  } catch {
    return false;
  }
}

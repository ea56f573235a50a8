import { type ChildProcess, spawn } from 'node:child_process';
import { join } from 'node:path';
import { findBrowser } from '../find-browser.ts';

/** Opens an address as a window without browser controls; nothing when no browser is installed. */
export function openBrowser(address: string, profile: string): ChildProcess | undefined {
  const program = findBrowser();
  if (!program) return undefined;
  const flags = [
    `--app=${address}`,
    `--user-data-dir=${join(profile, 'browser')}`,
    '--window-size=1280,800',
    '--no-first-run',
    '--no-default-browser-check',
    '--disable-background-mode',
    // As in Electron: a clicked notification opens its match and plays it.
    '--autoplay-policy=no-user-gesture-required',
    // 3D views also on a machine without a graphics card.
    '--enable-unsafe-swiftshader',
  ];
  // Root has no sandbox.
  if (process.getuid?.() === 0) flags.push('--no-sandbox');
  return spawn(program, flags, { stdio: 'ignore' }).on('error', () => {});
}

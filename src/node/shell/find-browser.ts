/*
 * Pairs every known program name with every likely folder and answers with the first path that
 * exists, or undefined.
 */
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const names = ['chromium', 'google-chrome', 'microsoft-edge', 'chrome.exe', 'msedge.exe', 'Google Chrome'];

/** An installed browser that can be a window: Chromium, Chrome or Edge. */
export function findBrowser(): string | undefined {
  const windows = ['ProgramFiles', 'ProgramFiles(x86)', 'LocalAppData'].flatMap((name) => {
    const root = process.env[name];
    // An unset variable adds no folders.
    return root ? [join(root, 'Google/Chrome/Application'), join(root, 'Microsoft/Edge/Application')] : [];
  });
  const mac = '/Applications/Google Chrome.app/Contents/MacOS';
  const folders = [...(process.env.PATH ?? '').split(delimiter), ...windows, mac];
  // Names outrank folders: chromium in the last folder still beats google-chrome in the first.
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find((path) => existsSync(path));
}

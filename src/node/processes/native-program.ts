import { statSync } from 'node:fs';
import { extname, join, resolve } from 'node:path';

/** How to start a program: a script with the app's own runtime, anything else by itself. */
export type ProgramCommand = { command: string; leadingArgs: string[]; env: NodeJS.ProcessEnv };

const isFile = (path: string) => statSync(path, { throwIfNoEntry: false })?.isFile() ?? false;

/** One of our own child programs, or the build that `variable` names instead. Null when there is none. */
export function findNativeProgram(name: string, variable: string): ProgramCommand | null {
  const chosen = process.env[variable];
  const found = [...(chosen ? [resolve(chosen)] : []), ...placesOf(name)].find(isFile);
  if (!found) return null;
  const isScript = /^\.([cm]?js|ts)$/.test(extname(found));
  // Without the variable, Electron's program would open the app once more.
  const env = { ...process.env, ELECTRON_RUN_AS_NODE: '1' };
  return isScript ? { command: process.execPath, leadingArgs: [found], env } : { command: found, leadingArgs: [], env };
}

function placesOf(name: string): string[] {
  const here = import.meta.dirname;
  // From the sources, the program's sources run too: nothing needs to be built for a test.
  if (extname(import.meta.filename) === '.ts') return [join(here, '../../../native', name, 'main.ts')];
  // Only Electron has one.
  const { resourcesPath } = process as { resourcesPath?: string };
  const folders = [
    join(here, '../native'),
    join(here, 'native'),
    ...(resourcesPath ? [join(resourcesPath, 'native'), resourcesPath] : []),
  ];
  const names = [process.platform === 'win32' ? `${name}.exe` : name, `${name}.js`];
  return folders.flatMap((folder) => names.map((file) => join(folder, file)));
}

import { createHash } from 'node:crypto';
import { existsSync, globSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { doOnce, root, runTool, toStandardError } from './setup.js';

const builtStamp = join(root, 'dist', '.built');

/** Changes with every file that the build reads: its name, size and time. */
function sourceStamp() {
  const files = globSync(['src/**/*', 'native/**/*', '*.{json,ts}'], { cwd: root }).toSorted();
  const hash = createHash('sha256');
  for (const file of files) {
    const { size, mtimeMs } = statSync(join(root, file));
    hash.update(`${file}|${size}|${mtimeMs}\n`);
  }
  return hash.digest('hex');
}

/** Builds the app into `dist`, unless nothing has changed since. */
export default function build() {
  const stamp = sourceStamp();
  const isBuilt = () => existsSync(builtStamp) && readFileSync(builtStamp, 'utf8') === stamp;
  doOnce(isBuilt, () => {
    runTool('vite', ['build', '--app'], toStandardError);
    mkdirSync(dirname(builtStamp), { recursive: true });
    writeFileSync(builtStamp, stamp);
  });
}

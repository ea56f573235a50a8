// npm run bench -- NAME…: runs NAME.bench.ts, a script that prints its results with `figure`.
import { globSync } from 'node:fs';
import { basename } from 'node:path';

const known = globSync('*.bench.ts', { cwd: import.meta.dirname }).map((file) => basename(file, '.bench.ts'));
const names = process.argv.slice(2);

if (names.length === 0 || !names.every((name) => known.includes(name))) {
  console.error(`Choose a benchmark: ${known.toSorted().join(', ')}`);
  process.exit(1);
}
for (const name of names) await import(`./${name}.bench.ts`);

// npm start, npm test and the rest: install what is missing, build what changed, then do the work.
import { installPackages, installPrograms, run } from './setup.js';

const [command, ...args] = process.argv.slice(2);

installPackages();
if (command === 'format') run('oxfmt', args);
else if (command === 'check') {
  run('tsc', []);
  run('oxlint', ['--deny-warnings']);
  run('oxfmt', ['--check']);
} else {
  installPrograms();
  run('node', ['scripts/tasks.ts', command, ...args]);
}

// npm start, npm test and the rest: install what is missing, build what changed, then do the work.
import { become, installPackages, installPrograms, runTool } from './setup.js';

const [command, ...args] = process.argv.slice(2);

installPackages();
if (command === 'format') runTool('oxfmt', args);
else if (command === 'check') {
  runTool('tsc', []);
  runTool('oxlint', ['--deny-warnings']);
  runTool('oxfmt', ['--check']);
} else {
  if (command !== 'build') installPrograms();
  become('node', ['scripts/tasks.ts', command, ...args]);
}

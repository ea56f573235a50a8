/*
 * Serves as both the program and its worker. On the main thread it checks the arguments, reads the
 * demo while threads grow the clouds, and writes the result; on other threads it only serves
 * smokes.
 */
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { isMainThread } from 'node:worker_threads';
import { extractMatch } from './extract-match.ts';
import type { RecordedSmoke } from './match/smokes.ts';
import type { SmokeTrace } from './match-extract.ts';
import { serveSmokes, SmokeThreads } from './smoke-threads.ts';
import { writeExtract } from './write-extract.ts';

const usage = 'usage: tolvanex-demo-entities DEMO [--tick-step=8] [--pov-steamid=ID] --out=FILE';

async function run() {
  const { positionals, values } = parseArgs({
    allowPositionals: true,
    options: {
      'tick-step': { type: 'string', default: '8' },
      'pov-steamid': { type: 'string' },
      out: { type: 'string' },
    },
  });
  const [demoPath] = positionals;
  const tickStep = Number(values['tick-step']);
  // Text that is no number becomes NaN and fails the integer check.
  if (!demoPath || !values.out || !Number.isInteger(tickStep) || tickStep < 1) throw new Error(usage);

  const threads = new SmokeThreads(fileURLToPath(import.meta.url));
  try {
    // Keyed by the smoke itself, so clouds can be put in the order of `extract.smokes` whatever
    // order the smokes ended in.
    const clouds = new Map<RecordedSmoke, Promise<SmokeTrace['frames']>>();
    const extract = extractMatch(demoPath, {
      tickStep,
      povSteamId: values['pov-steamid'],
      onSmokeEnded: (smoke) => clouds.set(smoke, threads.grow(smoke.journal)),
    });
    writeExtract(values.out, extract, await Promise.all(extract.smokes.map((smoke) => clouds.get(smoke)!)));
  } finally {
    // The threads are closed after a failure too.
    await threads.close();
  }
}

if (isMainThread) {
  run().catch((error: unknown) => {
    console.error(error instanceof Error ? error.message : error);
    // Setting the code instead of exiting lets pending output finish.
    process.exitCode = 1;
  });
} else serveSmokes();

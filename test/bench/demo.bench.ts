// From a whole match's recording to what only the recording can tell, beside a general library that reads
// nothing but positions.
import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { secondReader } from '../second-reader.ts';
import { figure, median } from './figure.ts';
import { writeLongMatch } from './long-match.ts';

const program = join(import.meta.dirname, '../../dist/native/tolvanex-demo-entities.js');
const folder = mkdtempSync(join(tmpdir(), 'tolvanex-bench-demo-'));
const demoPath = join(folder, 'match.dem');
const tickStep = 8;
const runs = 3;

/** Has a program tell on its way out how much memory it took. */
const tellMemory = `data:text/javascript,process.on('exit',()=>console.log(process.resourceUsage().maxRSS))`;

function extract(povSteamId: string) {
  const startMs = performance.now();
  const options = [`--tick-step=${tickStep}`, `--pov-steamid=${povSteamId}`, `--out=${join(folder, 'match.json')}`];
  const { stdout, stderr, status } = spawnSync(
    process.execPath,
    ['--import', tellMemory, program, demoPath, ...options],
    { encoding: 'utf8' },
  );
  if (status !== 0) throw new Error(stderr);
  return { seconds: (performance.now() - startMs) / 1000, memoryMb: Number(stdout) / 1024 };
}

function readPositions(lastTick: number): number | undefined {
  if (!secondReader) return undefined;
  const ticks = Array.from({ length: Math.floor(lastTick / tickStep) }, (_, i) => (i + 1) * tickStep);
  const startMs = performance.now();
  secondReader.parseTicks(demoPath, ['X', 'Y', 'Z'], ticks);
  return (performance.now() - startMs) / 1000;
}

try {
  const { povSteamId, lastTick } = writeLongMatch(demoPath);
  figure({ name: 'ticks of the match', value: lastTick, unit: 'ticks' });
  figure({ name: 'size of the recording', value: statSync(demoPath).size / 2 ** 20, unit: 'MB' });
  const extracts = Array.from({ length: runs }, () => extract(povSteamId));
  const positions = Array.from({ length: runs }, () => readPositions(lastTick)).filter((time) => time !== undefined);
  figure({
    name: 'extract a match',
    value: median(extracts.map(({ seconds }) => seconds)),
    unit: 's',
    against: positions.length > 0 ? median(positions) : undefined,
  });
  figure({ name: 'memory of the extractor', value: Math.max(...extracts.map(({ memoryMb }) => memoryMb)), unit: 'MB' });
} finally {
  rmSync(folder, { recursive: true });
}

// From a whole match's recording to its artifact, and on to the window, beside a general library that reads
// nothing but positions.
import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { ArtifactReader } from '../../src/node/services/demo/artifact/artifact-reader.ts';
import { parseDemo } from '../../src/node/services/demo/parse/parse-demo.ts';
import { pack } from '../../src/shared/rpc/codec.ts';
import { secondReader } from '../second-reader.ts';
import { figure, median } from './figure.ts';
import { writeLongMatch } from './long-match.ts';

const folder = mkdtempSync(join(tmpdir(), 'tolvanex-bench-demo-'));
const demoPath = join(folder, 'match.dem');
const artifactPath = join(folder, 'match.demo.json.gz');
const memoryPath = join(folder, 'memory.txt');
/**
 * The second reader is asked for positions at every eighth tick, not at all of them.
 */
const tickStep = 8;
const runs = 3;

/** Has every program started from here on write down, on its way out, how much memory it took. */
function watchMemory() {
  // The script is loaded into each Node program that inherits NODE_OPTIONS, and adds one line of
  // its peak memory in kilobytes when that program exits. The benchmark itself is already running,
  // so it writes no line.
  const script = join(folder, 'memory.mjs');
  writeFileSync(
    script,
    `import { appendFileSync } from 'node:fs';
    process.on('exit', () => appendFileSync(${JSON.stringify(memoryPath)}, process.resourceUsage().maxRSS + '\\n'));`,
  );
  writeFileSync(memoryPath, '');
  process.env.NODE_OPTIONS = `--import=${script}`;
}

const secondsOf = async (work: () => unknown) => {
  const startMs = performance.now();
  await work();
  return (performance.now() - startMs) / 1000;
};

async function measure(count: number, work: () => unknown) {
  const seconds: number[] = [];
  for (let run = 0; run < count; run++) seconds.push(await secondsOf(work));
  return median(seconds);
}

async function parse(povSteamId: string) {
  const answer = await parseDemo({ demoPath, artifactPath, povSteamId });
  // A failed parse has to stop the benchmark, or its short time would count as a good result.
  if (!answer.ok) throw new Error(answer.error);
}

function readPositions(lastTick: number) {
  // Ticks start at one step, not at zero: a lastTick of 20 gives 8 and 16.
  const ticks = Array.from({ length: Math.floor(lastTick / tickStep) }, (_, i) => (i + 1) * tickStep);
  secondReader!.parseTicks(demoPath, ['X', 'Y', 'Z'], ticks);
}

try {
  const { povSteamId, lastTick } = writeLongMatch(demoPath);
  figure({ name: 'ticks of the match', value: lastTick, unit: 'ticks' });
  figure({ name: 'size of the recording', value: statSync(demoPath).size / 2 ** 20, unit: 'MB' });
  // Measured before watchMemory, so that no program started for the comparison can add a line to
  // the memory file. Without a second reader this step is skipped, which is why readPositions may
  // assume there is one.
  const against = secondReader && (await measure(runs, () => readPositions(lastTick)));
  watchMemory();
  figure({
    name: 'turn a match into an artifact',
    value: await measure(runs, () => parse(povSteamId)),
    unit: 's',
    against,
  });
  // One line for each program that has exited, turned from kilobytes into megabytes: 524288
  // becomes 512. The runs share this file, so the maximum below is over all of them.
  const memoryMb = readFileSync(memoryPath, 'utf8')
    .trim()
    .split('\n')
    .map((kb) => Number(kb) / 1024);
  figure({ name: 'memory of its largest program', value: Math.max(...memoryMb), unit: 'MB' });
  figure({ name: 'size of the artifact', value: statSync(artifactPath).size / 2 ** 20, unit: 'MB' });

  const reader = new ArtifactReader({ warn: console.error });
  const open = () => reader.query(artifactPath, 'matchInfo');
  // Taken once and not as a median, since only the first query meets a reader that has answered
  // nothing yet.
  figure({ name: 'open a match', value: 1000 * (await secondsOf(open)), unit: 'ms' });
  let round = 0;
  // Each run asks for the next round, 1 to 24, so no answer can come from an earlier query for the
  // same round. The 24 runs below match the 24 rounds that writeLongMatch plays; packing the
  // answer is part of the time.
  const slice = async () => pack(await reader.query(artifactPath, 'rounds', { rounds: [++round] }));
  figure({ name: 'one round for the window', value: 1000 * (await measure(24, slice)), unit: 'ms' });
  reader.stop();
} finally {
  rmSync(folder, { recursive: true });
}

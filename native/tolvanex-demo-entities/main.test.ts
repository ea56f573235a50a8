/*
 * Starts `main.ts` as a process of its own and judges it by exit status, error output and the file
 * it writes.
 */
import { spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { writeTwoRoundMatch } from '../../test/pretend/demo-writer/two-round-match.ts';
import { extractMatch } from './extract-match.ts';
import { growSmoke } from './grow-smoke.ts';
import type { MatchExtract } from './match-extract.ts';

const folder = mkdtempSync(join(tmpdir(), 'tolvanex-program-'));
afterAll(() => rmSync(folder, { recursive: true }));

/**
 * Uses the Node that runs the tests, and no shell, so paths need no quoting.
 */
const run = (...args: string[]) =>
  spawnSync(process.execPath, [join(import.meta.dirname, 'main.ts'), ...args], { encoding: 'utf8' });

test('writes the extract, with clouds grown on threads', () => {
  const demoPath = join(folder, 'match.dem');
  const out = join(folder, 'match.json');
  writeTwoRoundMatch(demoPath);
  const { status, stderr } = run(demoPath, '--tick-step=16', '--pov-steamid=76561198000000002', `--out=${out}`);
  // Comparing both at once shows the error output when the status is wrong.
  expect([status, stderr]).toEqual([0, '']);
  const extract = JSON.parse(readFileSync(out, 'utf8')) as MatchExtract;
  // Ten players make ten rows per tick, so rows 0, 10 and 20 each begin a new tick.
  expect(extract.ticks.tick.slice(0, 30).filter((_, i) => i % 10 === 0)).toEqual([1, 16, 32]);
  expect(extract.povTicks!.tick.length).toBeGreaterThan(2000);
  const [smoke] = extractMatch(demoPath, { tickStep: 16 }).smokes;
  // Clouds grown on threads must equal one grown right here from a second reading.
  expect(extract.smokes[0]!.frames).toEqual(growSmoke(smoke!.journal));
});

// The first three cases fail on their arguments, so `x.dem` need not exist.
test.each([
  ['no output file', ['x.dem'], 'usage: '],
  ['a step of 0', ['x.dem', '--tick-step=0', '--out=x.json'], 'usage: '],
  ['an unknown option', ['x.dem', '--fast', '--out=x.json'], '--fast'],
  ['no demo', [join(folder, 'none.dem'), `--out=${join(folder, 'x.json')}`], 'none.dem'],
  ['another file', [join(folder, 'other.dem'), `--out=${join(folder, 'x.json')}`], 'not a source2 demo\n'],
])('says what is wrong with %s', (_, args, message) => {
  writeFileSync(join(folder, 'other.dem'), 'something else');
  const { status, stderr } = run(...args);
  expect(status).toBe(1);
  expect(stderr).toContain(message);
});

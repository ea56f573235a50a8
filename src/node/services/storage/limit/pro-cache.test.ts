/*
 * Fills a temporary folder with five pro matches of about 1 MB each and evicts under ever smaller
 * caps. It checks which folders stay, what is logged and how often listeners are told.
 */
import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createAppEvents } from '../../../app-events.ts';
import { evictProsOverCap } from './pro-cache.ts';

test('pro matches go by their last use, but none with notes', async () => {
  const prosFolder = await mkdtemp(join(tmpdir(), 'tolvanex-pros-'));
  onTestFinished(() => rm(prosFolder, { recursive: true }));
  const add = async (matchId: string, used: { acquiredAt: number; lastOpenedAt?: number }, notes: object[] = []) => {
    await mkdir(join(prosFolder, matchId));
    await writeFile(join(prosFolder, matchId, 'artifact'), Buffer.alloc(1024 ** 2));
    const sidecar = { events: [], notes, proMatch: { matchId, ...used } };
    await writeFile(join(prosFolder, matchId, 'match.json'), JSON.stringify(sidecar));
  };
  await add('noted', { acquiredAt: 1 }, [{ id: 'n' }]);
  await add('opened', { acquiredAt: 2, lastOpenedAt: 9 });
  await add('asked', { acquiredAt: 3 });
  // Its one note is deleted, so it doesn't protect the match.
  await add('old', { acquiredAt: 4 }, [{ id: 'n', deletedAt: 5 }]);
  await add('newer', { acquiredAt: 5 });
  // Without a sidecar it isn't taken for a match, so it outlives every eviction.
  await mkdir(join(prosFolder, 'on its way'));

  const appEvents = createAppEvents();
  const onUpdated = vi.fn();
  appEvents.on('prosLibraryUpdated', onUpdated);
  const lines: string[] = [];
  const write = (line: string) => void lines.push(line);
  const log = { debug: write, info: write, warn: write, error: write };
  const evict = (capMB: number) => evictProsOverCap({ prosFolder, capGB: capMB / 1024, appEvents, log }, ['asked']);

  expect(await evict(5.1)).toEqual({ evicted: 0, freedBytes: 0 });
  // By last use the order is noted, asked, old, newer, opened. The first two are passed over, so
  // `old` and `newer` go and about 3 MB stay.
  expect(await evict(3.1)).toMatchObject({ evicted: 2 });
  expect(await readdir(prosFolder)).toEqual(['asked', 'noted', 'on its way', 'opened']);
  // Only `opened` may go, so 2 MB remain over a cap of 1 MB, which brings the line about the noted
  // match.
  expect(await evict(1)).toMatchObject({ evicted: 1 });
  expect(await readdir(prosFolder)).toEqual(['asked', 'noted', 'on its way']);
  expect(onUpdated).toHaveBeenCalledTimes(2);
  expect(lines).toEqual([
    '[pros] evicted 2 match(es) (2 MB) to stay under 3 MB',
    '[pros] cache remains over cap: 1 noted match(es) pinned against eviction',
    '[pros] evicted 1 match(es) (1 MB) to stay under 1 MB',
  ]);
});

/*
 * Checks the radar cache with a stubbed fetch and decoder: what is evicted and when, that failures
 * aren't kept, and how canvases are replaced. The module's caches live on between tests, so each
 * test uses keys of its own.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { cachedCanvas, loadedRadarBitmap, radarBitmap, retainRadarBitmap } from './radar-cache.ts';

let offline = false;
const closed: string[] = [];
// The blob is the address itself, so a stubbed bitmap knows which picture it is when it is closed.
vi.stubGlobal('fetch', async (address: string) => ({ ok: !offline, status: 404, blob: async () => address }));
vi.stubGlobal('createImageBitmap', async (address: string) => ({ address, close: () => closed.push(address) }));
afterEach(() => {
  offline = false;
  closed.length = 0;
});

test('the two pictures used last stay decoded, and those in use', async () => {
  const release = retainRadarBitmap('a');
  // Being in use, a doesn't count. When d comes, c is the oldest of three unused, as b was asked
  // for again.
  for (const address of ['a', 'b', 'c', 'b', 'd']) await radarBitmap(address);
  expect(['a', 'b', 'c', 'd'].map((address) => Boolean(loadedRadarBitmap(address)))).toEqual([true, true, false, true]);
  // Now a is the oldest of three unused and is closed; the second release changes nothing.
  release();
  release();
  expect(closed).toEqual(['c', 'a']);
});

test('a picture that failed to load is tried again', async () => {
  offline = true;
  expect(await radarBitmap('late')).toBeUndefined();
  offline = false;
  expect(await radarBitmap('late')).toMatchObject({ address: 'late' });
});

test('a picture that nobody waits for any more is dropped when it arrives', async () => {
  // All three are asked for before one has loaded, so z evicts x, whose bitmap is closed on
  // arrival.
  const [first] = await Promise.all(['x', 'y', 'z'].map(radarBitmap));
  expect(first).toBeUndefined();
  expect(closed).toContain('x');
});

test('six canvases are kept, without those that lost their context', () => {
  const lose: Record<string, () => void> = {};
  const made: string[] = [];
  const canvas = (key: string) =>
    cachedCanvas(key, () => {
      made.push(key);
      return { addEventListener: (_: string, listener: () => void) => (lose[key] = listener) } as never;
    });
  // 7 pushes out 2, since 1 was used again; 2 then has to be made anew.
  for (const key of ['1', '2', '3', '4', '5', '6', '1', '7', '1', '2']) canvas(key);
  expect(made.join('')).toBe('12345672');
  lose['7']!();
  canvas('7');
  expect(made.join('')).toBe('123456727');
  expect(cachedCanvas('none', () => undefined)).toBeUndefined();
});

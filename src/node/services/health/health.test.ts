/*
 * Runs the memory monitor and the watch for the first connection on a real event emitter, with
 * clock, memory figures, settings and telemetry replaced by plain values. The monitor is sampled
 * by hand instead of by its timer. The watch gets the same event twice, since it may tell of it
 * only once.
 */
import { expect, test, vi } from 'vitest';
import type { Settings } from '../../../shared/records/settings.ts';
import { createAppEvents } from '../../app-events.ts';
import { watchFirstConnection } from './first-connection.ts';
import { MemoryMonitor } from './memory-monitor.ts';

test('a heap out of hand is written out once', () => {
  const appEvents = createAppEvents();
  // These two do nothing but be counted: one listener on each of two events gives the 2 in the
  // expected line.
  appEvents.on('gsiState', () => {});
  appEvents.on('stateChanged', () => {});
  const lines: string[] = [];
  const write = (line: string) => void lines.push(line);
  const capture = vi.fn();
  const paths: string[] = [];
  let heapUsed = 100;
  const monitor = new MemoryMonitor({
    appEvents,
    folder: 'profile',
    now: () => 0,
    capture,
    log: { debug: write, info: write, warn: write, error: write },
    // Bytes become rounded MB: 3e9 / 1,048,576 is 2861, 2e9 is 1907, and 1e6 is 0.95, so 1.
    readMemory: () => ({ rss: 3e9, heapUsed: heapUsed * 1_048_576, heapTotal: 2e9, external: 1e6, arrayBuffers: 1e6 }),
    writeSnapshot: (path) => paths.push(path),
  });
  monitor.sample();
  heapUsed = 1600;
  // 1600 is above the limit of 1500 in both samples, but only the first may write.
  monitor.sample();
  monitor.sample();
  expect(lines[0]).toBe('Memory: rss 2861MB, heap 100/1907MB, external 1MB, arrayBuffers 1MB, emitter listeners 2');
  // The dot after "profile" matches the path separator of either platform.
  expect(paths).toEqual([expect.stringMatching(/^profile.heap-1970-01-01T00-00-00-000Z\.heapsnapshot$/)]);
  expect(capture).toHaveBeenCalledExactlyOnceWith('MEMORY_SNAPSHOT_WRITTEN', {
    heap_mb: 1600,
    rss_mb: 2861,
    external_mb: 1,
    emitter_listeners: 2,
  });
});

test.each<{ name: string; before: Settings; stored?: number; told?: object }>([
  { name: 'during the first run', before: {}, stored: 600_000, told: { during_onboarding: true } },
  {
    name: 'after it',
    before: { onboardingComplete: true, onboardingCompletedAt: 300_000 },
    stored: 600_000,
    told: { during_onboarding: false, minutes_since_onboarding: 5 },
  },
  { name: 'long after it', before: { onboardingComplete: true }, stored: 600_000 },
  { name: 'not for the first time', before: { cs2FirstConnectedAt: 5 }, stored: 5 },
])('the game is heard of $name', ({ before, stored, told }) => {
  const appEvents = createAppEvents();
  const capture = vi.fn();
  let record = before;
  const settings = {
    getSettings: () => record,
    setSettings: async (changes: Settings) => void (record = { ...record, ...changes }),
  };
  watchFirstConnection({ appEvents, settings, capture, now: () => 600_000 });
  appEvents.emit('gsiState', {});
  // `once` has removed the listener by now, so this changes neither the record nor the calls.
  appEvents.emit('gsiState', {});
  expect(record.cs2FirstConnectedAt).toBe(stored);
  expect(capture.mock.calls).toEqual(told ? [['CS2_FIRST_CONNECTED', told]] : []);
});

/*
 * Samples the memory of the main process every ten minutes, logs it in MB, and writes one heap
 * snapshot when the used heap passes the limit. The timer calls `sample`, which measures and
 * decides; `writeSnapshot` then does the slow work with the figures already taken. A flag on the
 * instance keeps it to one try.
 */
import { join } from 'node:path';
import { writeHeapSnapshot } from 'node:v8';
import type { AppEvents } from '../../app-events.ts';
import type { AppLog } from '../logging/app-log.ts';

type Memory = Pick<NodeJS.MemoryUsage, 'rss' | 'heapUsed' | 'heapTotal' | 'external' | 'arrayBuffers'>;

type Needs = {
  appEvents: AppEvents;
  /** Where a snapshot goes. */
  folder: string;
  now(): number;
  capture(event: string, properties: Record<string, unknown>): void;
  log: AppLog;
  readMemory?(): Memory;
  writeSnapshot?(path: string): void;
};

const sampleMs = 10 * 60_000;
const thresholdMB = 1500;
const inMB = (bytes: number) => Math.round(bytes / 1_048_576);

/** Notes how much memory the main process takes, and once what fills it when that grows out of hand. */
export class MemoryMonitor {
  private heapSnapshotWritten = false;
  private timer: NodeJS.Timeout | undefined;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  start() {
    // A second start keeps the running timer. `unref` lets the process end although the timer is
    // still set.
    this.timer ??= setInterval(() => this.sample(), sampleMs).unref();
  }

  stop() {
    clearInterval(this.timer);
    // Emptied so that a later start sets a new timer, which `??=` would otherwise skip.
    this.timer = undefined;
  }

  sample() {
    const { appEvents, log, readMemory = process.memoryUsage } = this.needs;
    const memory = readMemory();
    const [rss, used, total] = [inMB(memory.rss), inMB(memory.heapUsed), inMB(memory.heapTotal)];
    const [external, buffers] = [inMB(memory.external), inMB(memory.arrayBuffers)];
    const listeners = appEvents.eventNames().reduce((sum, name) => sum + appEvents.listenerCount(name), 0);
    log.info(
      `Memory: rss ${rss}MB, heap ${used}/${total}MB, external ${external}MB, arrayBuffers ${buffers}MB, emitter listeners ${listeners}`,
    );
    // Compares the rounded figure, so exactly 1500 is still within bounds.
    if (used <= thresholdMB || this.heapSnapshotWritten) return;
    // Set before the try: a snapshot that fails is not tried again, as each one blocks the
    // process.
    this.heapSnapshotWritten = true;
    this.writeSnapshot({ heap_mb: used, rss_mb: rss, external_mb: external, emitter_listeners: listeners });
  }

  private writeSnapshot(figures: Record<string, number>) {
    const { folder, now, capture, log, writeSnapshot = writeHeapSnapshot } = this.needs;
    // Windows allows no colons in file names: 00:00:00.000Z becomes 00-00-00-000Z.
    const time = new Date(now()).toISOString().replace(/[:.]/g, '-');
    const path = join(folder, `heap-${time}.heapsnapshot`);
    log.warn(
      `Heap exceeded ${thresholdMB}MB - writing heap snapshot to ${path} (blocks the main process for a few seconds, one-time)`,
    );
    try {
      writeSnapshot(path);
      log.warn(`Heap snapshot written: ${path}`);
      capture('MEMORY_SNAPSHOT_WRITTEN', figures);
    } catch (error) {
      log.error('Failed to write heap snapshot:', error);
    }
  }
}

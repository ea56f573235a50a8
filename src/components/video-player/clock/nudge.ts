import { syncStamp } from '../../../shared/replay/demo-stamps.ts';
import type { DemoSync } from '../../../shared/records/demo-snapshot.ts';
import { remembered } from '../../app/window-memory.ts';

/** In ms, by video path and by the sync it was set for: another sync lies elsewhere, and starts without one. */
type Nudges = Record<string, Record<string, number>>;

const nudges = remembered<Nudges>('tolvanex.nudges.v1', {});

export function nudgeMsOf(videoPath: string | undefined, sync: DemoSync | null | undefined): number {
  if (!videoPath || !sync) return 0;
  return nudges.get()[videoPath]?.[syncStamp(sync)] ?? 0;
}

/** Moves everything that comes from the demo against the video. 0 takes it back. */
export function setNudgeMs(videoPath: string, sync: DemoSync, ms: number) {
  const all = nudges.get();
  nudges.set({ ...all, [videoPath]: { ...all[videoPath], [syncStamp(sync)]: ms } });
}

export function useNudgeMs(videoPath: string | undefined, sync: DemoSync | null | undefined): number {
  nudges.use();
  return nudgeMsOf(videoPath, sync);
}

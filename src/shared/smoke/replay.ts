import { lastRowAt } from '../replay/player-series.ts';
import type { SmokeJournalFrame } from './journal.ts';
import { voxelGeometry } from './voxel-grid.ts';
import { SmokeVoxelSim, type Point } from './voxel-sim.ts';

/** One step of a cloud: linear voxel indices and their densities, 0 to 255. */
export type SmokeSnapshot = { cells: Uint16Array; density: Uint8Array };

const fullDensity = 50;
const snapshotThreshold = 0.2;
const maxLive = 16;

const emptySnapshot: SmokeSnapshot = { cells: new Uint16Array(), density: new Uint8Array() };

/** Replays whose simulation is still running, the one run last at the end. */
const live = new Set<SmokeReplay>();

/** Computes a smoke's snapshots when they are asked for, and keeps them. */
export class SmokeReplay {
  readonly origin: Point;
  readonly frames: readonly SmokeJournalFrame[];
  /** True when the frames come from a recorded journal. */
  readonly exact: boolean;
  readonly stepTicks: Int32Array;
  /** The first step that stops seeding, or the number of steps. */
  readonly stopStep: number;
  readonly steps: SmokeSnapshot[] = [];
  sim: SmokeVoxelSim | null = null;
  private readonly cells: number[] = [];
  private readonly densities: number[] = [];

  constructor(origin: Point, frames: readonly SmokeJournalFrame[], exact: boolean) {
    this.origin = origin;
    this.frames = frames;
    this.exact = exact;
    this.stepTicks = Int32Array.from(frames, ({ tick }) => tick);
    const stop = frames.findIndex(({ stopSeeding }) => stopSeeding);
    this.stopStep = stop < 0 ? frames.length : stop;
  }

  get stepCount(): number {
    return this.frames.length;
  }

  at(step: number): SmokeSnapshot {
    if (step < 0 || this.stepCount === 0) return emptySnapshot;
    const wanted = Math.min(step, this.stepCount - 1);
    if (!this.steps[wanted]) this.run(wanted);
    return this.steps[wanted]!;
  }

  run(target: number) {
    let last = Math.min(target, this.stepCount - 1);
    if (last < this.steps.length) return;
    if (!this.sim) {
      this.sim = new SmokeVoxelSim(this.origin);
      if (this.steps.length > 0) {
        for (const frame of this.frames.slice(0, this.steps.length)) this.sim.step(frame);
        // Catching up costs more than the rest: do it once.
        last = this.stepCount - 1;
      }
    }
    live.delete(this);
    live.add(this);
    if (live.size > maxLive) live.values().next().value?.park();
    while (this.steps.length <= last) {
      this.sim.step(this.frames[this.steps.length]!);
      this.steps.push(this.snapshot(this.sim));
    }
    if (this.steps.length === this.stepCount) this.park();
  }

  /** Drops the running simulation and keeps the snapshots. */
  park() {
    this.sim = null;
    live.delete(this);
  }

  stepAt(tick: number): { step: number; next: number; blend: number } {
    const { stepTicks } = this;
    const step = lastRowAt(stepTicks, tick);
    if (step < 0) return { step: -1, next: -1, blend: 0 };
    if (step === stepTicks.length - 1) return { step, next: step, blend: 0 };
    const from = stepTicks[step]!;
    const span = stepTicks[step + 1]! - from;
    return { step, next: step + 1, blend: span === 0 ? 1 : Math.min(1, (tick - from) / span) };
  }

  snapshot(sim: SmokeVoxelSim): SmokeSnapshot {
    const { linear } = voxelGeometry();
    this.cells.length = 0;
    this.densities.length = 0;
    for (const index of sim.activeCells()) {
      const density = sim.density(index);
      if (density <= snapshotThreshold) continue;
      this.cells.push(linear[index]!);
      this.densities.push(Math.min(255, Math.round((density / fullDensity) * 255)));
    }
    return { cells: Uint16Array.from(this.cells), density: Uint8Array.from(this.densities) };
  }
}

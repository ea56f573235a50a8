import { fullSpeedRate } from './tuning.ts';

export type PaceWatch = {
  /** True once CS2 is closed and starting over at full speed ends sooner than going on. Then stop the run. */
  tick(doneSec: number, totalSec: number): boolean;
};

type PacedRunOptions = {
  isGameRunning(): boolean;
  /** Gives, once, the second at which the player asked for full speed. */
  takeUnpace?(): number | null;
  /** Tells, once, that the run was stopped only to start over at the same pace. */
  takeRestart?(): boolean;
  mayRerun?(): boolean;
};

export type PacedRunResult = {
  /** The second at which the pace was given up. */
  liftedAtSec: number | null;
  /** The player asked for it. */
  liftedManually: boolean;
};

/** Runs a job at a limited read rate (null for full speed), again and faster when the pace isn't needed any more. */
export async function runPacedWithRerun(
  readRate: number | null,
  run: (readRate: number | null, watch: PaceWatch | null) => Promise<unknown>,
  { isGameRunning, takeUnpace, takeRestart, mayRerun }: PacedRunOptions,
): Promise<PacedRunResult> {
  let rate = readRate;
  let liftedAtSec: number | null = null;
  let liftedManually = false;
  for (;;) {
    let liftedNowSec: number | null = null;
    const watch = rate === null ? null : createPaceWatch(rate, isGameRunning, (doneSec) => (liftedNowSec = doneSec));
    try {
      await run(rate, watch);
      return { liftedAtSec, liftedManually };
    } catch (error) {
      if (mayRerun?.() === false) throw error;
      const askedAtSec = liftedNowSec === null ? (takeUnpace?.() ?? null) : null;
      if (liftedNowSec !== null || askedAtSec !== null) {
        liftedAtSec = liftedNowSec ?? askedAtSec;
        liftedManually = askedAtSec !== null;
        rate = null;
      } else if (!takeRestart?.()) {
        throw error;
      }
    }
  }
}

function createPaceWatch(rate: number, isGameRunning: () => boolean, onLifted: (doneSec: number) => void): PaceWatch {
  let lifted = false;
  return {
    tick(doneSec, totalSec) {
      if (lifted) return true;
      if (isGameRunning()) return false;
      lifted = (totalSec - doneSec) / rate > totalSec / fullSpeedRate;
      if (lifted) onLifted(doneSec);
      return lifted;
    },
  };
}

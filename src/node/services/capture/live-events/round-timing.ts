import type { RoundCalibration } from '../../../../shared/records/sidecar.ts';

/** Where the moments of a match lie within their rounds. */
export class RoundTiming {
  /** Only for rounds whose countdown the game tells. */
  readonly calibration: RoundCalibration = {};
  private round: number | undefined;
  private liveSinceMs: number | undefined;

  startRound(round: number, atMs: number, phaseEndsIn: number | undefined) {
    this.round = round;
    this.liveSinceMs = undefined;
    if (phaseEndsIn === undefined) return;
    this.calibration[round] = { absoluteTimestamp: atMs, phaseEndsInAtStart: phaseEndsIn, videoTimeSeconds: 0 };
  }

  goLive(atMs: number) {
    this.liveSinceMs = atMs;
  }

  /** Rounds count their time from the end of the freeze time. One that was joined midway has none. */
  eventTiming(round: number, atMs: number) {
    const known = round === this.round;
    const roundTimeSeconds = known ? Math.round((atMs - (this.liveSinceMs ?? atMs)) / 1000) : undefined;
    return { timestamp: atMs, round, roundTimeSeconds };
  }
}

/**
 * The game sends the kick of a weapon once, at the shot; everyone then lets it settle by the same rule.
 * The numbers were found from recordings: each shot repeats where the kick of the one before had got to,
 * and this rule meets those values within 0.0005 degrees.
 */
const stepS = 1 / 128;
const settleShare = Math.exp(-8 * stepS);
const settleDegrees = 18 * stepS;
const velocityDecay = 4.5;
const viewDecay = 18;
/** After this long nothing is left of a kick. */
const settledS = 3;

export type Angles = { pitch: number; yaw: number };

type Kick = { pitch: number; yaw: number; pitchVelocity: number; yawVelocity: number };

function settle(kick: Kick, seconds: number, share: number, degrees: number) {
  kick.pitch *= share;
  kick.yaw *= share;
  const size = Math.hypot(kick.pitch, kick.yaw);
  const left = size > degrees ? 1 - degrees / size : 0;
  const decay = Math.exp(-velocityDecay * seconds);
  const pitchVelocity = kick.pitchVelocity * decay;
  const yawVelocity = kick.yawVelocity * decay;
  kick.pitch = kick.pitch * left + ((kick.pitchVelocity + pitchVelocity) / 2) * seconds;
  kick.yaw = kick.yaw * left + ((kick.yawVelocity + yawVelocity) / 2) * seconds;
  kick.pitchVelocity = pitchVelocity;
  kick.yawVelocity = yawVelocity;
}

const settleStep = (kick: Kick) => settle(kick, stepS, settleShare, settleDegrees);

/** Follows one player's aim punch between the updates that the game sends. */
export class AimPunch {
  private base: Kick = { pitch: 0, yaw: 0, pitchVelocity: 0, yawVelocity: 0 };
  private baseTick = 0;
  private reached: Kick = { ...this.base };
  private steps = 0;

  /** `tick` is the server's, with its fraction. */
  set(tick: number, pitch: number, yaw: number, pitchVelocity: number, yawVelocity: number) {
    const { base } = this;
    if (
      tick === this.baseTick &&
      pitch === base.pitch &&
      yaw === base.yaw &&
      pitchVelocity === base.pitchVelocity &&
      yawVelocity === base.yawVelocity
    ) {
      return;
    }
    this.baseTick = tick;
    this.base = { pitch, yaw, pitchVelocity, yawVelocity };
    this.reached = { ...this.base };
    this.steps = 0;
  }

  /** Ticks must not go back. */
  at(tick: number, tickrate: number): Angles {
    const seconds = (tick - this.baseTick) / tickrate;
    if (this.baseTick === 0 || seconds > settledS) return still;
    if (seconds <= 0) return this.base;
    const whole = Math.floor(seconds / stepS + 1e-6);
    for (; this.steps < whole; this.steps++) settleStep(this.reached);
    const kick = { ...this.reached };
    const rest = seconds - whole * stepS;
    if (rest > 1e-6) settle(kick, rest, Math.exp(-8 * rest), 18 * rest);
    // The game is always one step ahead.
    settleStep(kick);
    return kick;
  }
}

const still: Angles = { pitch: 0, yaw: 0 };

/** What is left of the camera's own kick. */
export function viewPunchLeft(ticks: number, tickrate: number): number {
  const seconds = ticks / tickrate;
  return seconds > settledS ? 0 : Math.exp(-viewDecay * Math.max(0, seconds));
}

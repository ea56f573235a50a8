/*
 * Turns a tick of a replay into the clock shown for it. The ticks of the round and its bomb events
 * give the seconds left and the phase, which then become text and a colour, or null during warmup.
 * Nothing is kept between calls, so ticks can be asked for in any order.
 */
import { formatTime } from '../format-time.ts';
import { roundSeconds } from '../game-constants.ts';
import type { ArtifactRound, BombEvent } from '../records/artifact.ts';

export type RoundClock = {
  /** Seconds; below 0 when the round outlasts its time. */
  remaining: number;
  inFreeze: boolean;
  isC4: boolean;
  inWarmup: boolean;
};

export type ClockDisplay = { mainText: string; color: string; phase?: 'Freeze' };

/** The bomb goes off after 40 s, but its timer is shown from 41. */
const bombTimerSeconds = 41;
const plainColor = '#ffffff';
const alertColor = '#f87171';

type RoundTicks = Pick<ArtifactRound, 'startTick' | 'freezeEndTick' | 'endTick'>;
type TimedBombEvent = Pick<BombEvent, 'kind' | 'tick'>;

export function roundClockAt(
  tick: number,
  { startTick, freezeEndTick, endTick }: RoundTicks,
  tickrate: number,
  bomb: readonly TimedBombEvent[],
): RoundClock {
  const clock = { remaining: 0, inFreeze: false, isC4: false, inWarmup: false };
  if (tick < startTick) return { ...clock, inWarmup: true };
  // A plant after the asked tick doesn't count, so going back in the replay brings the round time
  // back.
  const plant = bomb.find((event) => event.kind === 'planted' && event.tick <= tick);
  if (plant) {
    const end = bomb.find(({ kind, tick: at }) => (kind === 'defused' || kind === 'exploded') && at >= plant.tick);
    // A defusal or explosion freezes the timer, or the round's end when there is neither. Planted
    // at tick 1000 and defused at 1640 with 64 ticks a second, it stays at 41 - 10 = 31 from then
    // on.
    const stop = Math.min(tick, end?.tick ?? endTick);
    return { ...clock, remaining: Math.max(0, bombTimerSeconds - (stop - plant.tick) / tickrate), isC4: true };
  }
  const stop = Math.min(tick, endTick);
  // A freeze end before the start of the round counts as no freeze.
  const liveStart = Math.max(freezeEndTick, startTick);
  if (stop < liveStart) return { ...clock, remaining: (liveStart - stop) / tickrate, inFreeze: true };
  return { ...clock, remaining: roundSeconds - (stop - liveStart) / tickrate };
}

export function clockDisplayAt(...input: Parameters<typeof roundClockAt>): ClockDisplay | null {
  const { remaining, inFreeze, isC4, inWarmup } = roundClockAt(...input);
  if (inWarmup) return null;
  // Only the live round can get here: the bomb timer stops at 0, and the freeze branch needs time
  // left.
  if (remaining < 0) return { mainText: 'C4', color: alertColor };
  const mainText = formatClock(remaining);
  if (inFreeze) return { mainText, color: plainColor, phase: 'Freeze' };
  // Rounded up like the text, so the colour changes just as it reads 0:10: 10.2 is still 0:11 and
  // plain.
  return { mainText, color: isC4 || Math.ceil(remaining) <= 10 ? alertColor : plainColor };
}

/** Seconds left as the game shows them: 1:55. */
export function formatClock(seconds: number): string {
  const whole = Math.max(0, Math.ceil(seconds));
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
}

/** The tenths that follow `formatClock`: its whole seconds are rounded up, so they run from .9 down. */
export function formatTenths(seconds: number): string {
  if (seconds <= 0) return '.0';
  const intoSecond = seconds - (Math.ceil(seconds) - 1);
  // A whole second gives 10 tenths, capped to 9: 5 shows .9, and 4.25 shows .2.
  return `.${Math.min(9, Math.floor(intoSecond * 10))}`;
}

export const roundTimeTag = ({ round, knife }: Pick<ArtifactRound, 'round' | 'knife'>, seconds: number) =>
  `${knife || round === 0 ? 'Knife' : `R${round}`} · ${formatTime(seconds)}`;

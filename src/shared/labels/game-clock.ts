import { roundSeconds } from '../game-constants.ts';

export type RoundTicks = { round: number; startTick: number; endTick: number; freezeEndTick: number };

/** A round keeps the clock while its result is shown. */
const afterEndSeconds = 5;

const twoDigits = (seconds: number) => String(seconds).padStart(2, '0');
const minutesAndSeconds = (seconds: number) => `${Math.floor(seconds / 60)}:${twoDigits(seconds % 60)}`;

/** What the game's own clock showed at a demo tick. Outside all rounds it is the time since the demo began. */
export function gameClock(tick: number, rounds: readonly RoundTicks[], tickrate = 64) {
  const perSecond = tickrate > 0 ? tickrate : 64;
  const round =
    rounds.find(({ startTick, endTick }) => startTick <= tick && tick <= endTick + afterEndSeconds * perSecond) ??
    rounds.findLast(({ startTick }) => startTick <= tick);
  if (!round) return { round: 0, clock: minutesAndSeconds(Math.max(0, Math.round(tick / perSecond))) };
  const sinceFreeze = Math.round((tick - round.freezeEndTick) / perSecond);
  const clock =
    tick < round.freezeEndTick
      ? `Freeze 0:${twoDigits(Math.max(0, Math.round((round.freezeEndTick - tick) / perSecond)))}`
      : minutesAndSeconds(Math.max(0, roundSeconds - sinceFreeze));
  return { round: round.round, clock };
}

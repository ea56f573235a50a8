/*
 * Holds the one graded death that is being explained and tells subscribers of each change. A
 * choice is published twice at most: at once with the grade, then again when the exposure arrives.
 * A failed or absent question leaves the first state standing.
 */
import type { DeathVerdict } from './coach-grades.ts';

/** Whether the attacker's side saw the victim, step by step before the kill. */
export type Exposure = { tick: number; exposed: boolean }[];

type Question = Pick<DeathVerdict, 'round' | 'killTick' | 'victimSteamId' | 'attackerSteamId'> & { videoPath: string };
export type AskExposure = (question: Question) => Promise<{ exposure: Exposure | null }>;

export type CoachOverlayState = DeathVerdict & { videoPath: string; exposure: Exposure | null };

/** The graded death that the board explains. */
export class CoachOverlay {
  private state: CoachOverlayState | undefined;
  private readonly listeners = new Set<() => void>();

  readonly get = () => this.state;

  readonly subscribe = (listener: () => void) => {
    this.listeners.add(listener);
    return () => {
      this.listeners.delete(listener);
    };
  };

  async choose(videoPath: string, verdict: DeathVerdict, ask: AskExposure | undefined) {
    // Set before asking, so the grade shows without delay and an earlier death's exposure is gone.
    this.set({ ...verdict, videoPath, exposure: null });
    const { round, killTick, victimSteamId, attackerSteamId } = verdict;
    // Without an answer the grade stands alone.
    const answer = await ask?.({ videoPath, round, killTick, victimSteamId, attackerSteamId }).catch(() => undefined);
    // Read again after the wait, since another death may have been chosen or the choice cleared.
    const { state } = this;
    // A late answer for tick 500 is dropped when tick 900 is chosen by then.
    if (answer && state?.videoPath === videoPath && state.killTick === killTick) {
      this.set({ ...state, exposure: answer.exposure });
    }
  }

  readonly clear = () => this.set(undefined);

  private set(state: CoachOverlayState | undefined) {
    this.state = state;
    for (const listener of this.listeners) listener();
  }
}

export const coachOverlay = new CoachOverlay();

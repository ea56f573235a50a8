import type { ArtifactBlind } from '../../../../shared/records/artifact.ts';

/** From here down a blind player sees more and more. */
const wholeSeconds = 2.5;

/** How blind a player is at a tick: 1 wholly, 0 not at all. */
export function blindShare(blinds: readonly ArtifactBlind[], steamId: string, tick: number, tickrate: number): number {
  let share = 0;
  for (const { tick: blindTick, victimSteamId, duration } of blinds) {
    if (victimSteamId !== steamId || blindTick > tick) continue;
    const left = duration - (tick - blindTick) / tickrate;
    share = Math.max(share, Math.min(1, left / wholeSeconds));
  }
  return share;
}

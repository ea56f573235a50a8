import type { LibraryVideo } from '../../../../shared/records/library.ts';
import { type EventClock, eventSeconds } from '../../timeline/event-time.ts';
import type { MomentStop } from '../panel-parts.ts';

export type DeathItem = {
  /** The same text as the `anchor` of a moment about this death. */
  id: string;
  round: number;
  /** Seconds. */
  videoTime: number;
  intoRoundMs?: number;
  moment?: MomentStop;
  marker: LibraryVideo['deathMarkers'][number];
};

/** Names the n-th death of a round, from 0. */
export const deathAnchor = (round: number, index: number) => `death:${round}:${index}`;

type Input = Pick<LibraryVideo, 'deathMarkers' | 'roundMarkers'> & {
  /** Missing where the events can't be placed in the video. */
  clock: EventClock | undefined;
  moments?: readonly MomentStop[];
  povSteamId?: string;
};

/** The deaths of the match, in the order in which they happened. */
export function deathItems({ deathMarkers, roundMarkers, clock, moments = [], povSteamId }: Input): DeathItem[] {
  if (!clock) return [];
  const momentOf = new Map<string, MomentStop>();
  for (const moment of moments) {
    const { anchor, subjectSteamId } = moment;
    if (!anchor?.startsWith('death:') || (povSteamId && subjectSteamId !== povSteamId)) continue;
    if (!momentOf.has(anchor)) momentOf.set(anchor, moment);
  }
  const inRound = new Map<number, number>();
  return deathMarkers
    .filter(({ round }) => round >= 1)
    .toSorted((a, b) => a.timestamp - b.timestamp)
    .map((marker) => {
      const { round, timestamp } = marker;
      const index = inRound.get(round) ?? 0;
      inRound.set(round, index + 1);
      const id = deathAnchor(round, index);
      const start = roundMarkers.findLast((other) => other.round === round && other.timestamp <= timestamp);
      return {
        id,
        round,
        videoTime: Math.max(0, eventSeconds(marker, clock)),
        ...(start && { intoRoundMs: timestamp - start.timestamp }),
        moment: momentOf.get(id),
        marker,
      };
    });
}

/**
 * Chooses the text on a team member's tile, and whether the tile can be switched to, from the
 * member's recording, the current view and the tick. Members without a recording are settled
 * first. After that a gap at the tick overrides the media kind, and only video goes on to describe
 * its coverage.
 */
type Coverage = {
  partialStart: boolean;
  firstRound?: number | null;
  partialEnd: boolean;
  lastRound?: number | null;
};

export type MemberPov = { mediaKind: string; coverage?: Coverage | null };
export type TeamMember<Pov extends MemberPov> = { inMatch: boolean; pov?: Pov | null };
export type MemberView = 'pov' | '2d' | '3d';

type Moment<Pov> = {
  view: MemberView;
  tick?: number | null;
  /** Why the recording can't be shown at that tick, if it can't. */
  povGapAt(pov: Pov, tick: number): string | undefined;
};

const recorded = ({ partialStart, firstRound, partialEnd, lastRound }: Coverage) => {
  // When both ends are partial the start wins: rounds 4 to 9 read "R4+", without the 9.
  if (partialStart && firstRound) return `POV · R${firstRound}+`;
  if (partialEnd && lastRound) return `POV · R1–${lastRound}`;
  return 'POV video';
};

/** What a team member's tile offers to show. An unavailable one can't be switched to. */
export function memberViewLabel<Pov extends MemberPov>(
  { inMatch, pov }: TeamMember<Pov>,
  { view, tick, povGapAt }: Moment<Pov>,
) {
  const offer = (text: string) => ({ text, unavailable: false });
  if (!pov) {
    if (!inMatch) return { text: 'Not in match', unavailable: true };
    if (view === '3d') return offer('3D follow');
    return offer(view === '2d' ? '2D follow' : '2D only');
  }
  // Tick 0 still asks for a gap.
  const gap = view === 'pov' && typeof tick === 'number' ? povGapAt(pov, tick) : undefined;
  if (gap) return { text: gap, unavailable: true };
  if (pov.mediaKind === 'video') return offer(pov.coverage ? recorded(pov.coverage) : 'POV video');
  if (pov.mediaKind === 'audio') return offer('Comms + 2D');
  return offer(view === '3d' ? '3D follow' : '2D only');
}

import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import type { GamePost } from '../detection/game-post.ts';
import type { RoundSight } from './round-sight.ts';
import type { BombState } from './round-state.ts';

/** A planter's hands are empty at once; the game tells of the bomb a little later. */
const plantReportMs = 2000;

/** What the bomb is being done with changes nothing until it is done. */
const states: Record<string, BombState> = {
  carried: 'carried',
  planting: 'carried',
  dropped: 'dropped',
  planted: 'planted',
  defusing: 'planted',
  defused: 'defused',
  exploded: 'exploded',
};

const typeOf = (state: BombState, before: BombState) => {
  if (state === 'planted') return 'bombPlant';
  if (state === 'defused') return 'bombDefuse';
  if (state === 'exploded') return 'bombExplode';
  if (state === 'carried' && before === 'dropped') return 'bombPickup';
  return state === 'dropped' && before === 'carried' ? 'bombDrop' : undefined;
};

/** Players are told only of a bomb that was planted, observers of every step. */
export function bombEvents(sight: RoundSight): MatchEvent[] {
  const { post, atMs, round, timing } = sight;
  const state = states[post.bomb?.state ?? post.round?.bomb ?? ''] ?? (round.bomb === undefined ? 'none' : undefined);
  const before = round.bomb;
  if (state === undefined || state === before) return [];
  round.bomb = state;
  const type = before && typeOf(state, before);
  if (!type) return [];
  const at = timing.eventTiming(round.number, atMs);
  if (type === 'bombExplode') return [{ type, ...at }];
  return [{ type, ...at, playerName: bombPlayer(post) ?? (type === 'bombPlant' ? ownPlanter(sight) : undefined) }];
}

const bombPlayer = ({ bomb, allplayers }: GamePost) => (bomb?.player ? allplayers?.[bomb.player]?.name : undefined);

function ownPlanter({ own, atMs, round, playerName }: RoundSight): string | undefined {
  const hasJustLeft = round.own?.holdsBomb && own && !own.holdsBomb;
  const leftMs = hasJustLeft ? atMs : (round.bombLeftMs ?? -Infinity);
  return own?.isAlive && atMs - leftMs <= plantReportMs ? playerName : undefined;
}

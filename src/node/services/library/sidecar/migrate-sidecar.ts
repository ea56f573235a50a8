/*
 * Decides whether a sidecar is older than version 2 and, if so, builds a copy in the current
 * shape, event by event. Callers ask `isCurrentSidecar` first, because `migrateSidecar` itself
 * stamps version 2 on whatever it gets.
 */
import type { Side } from '../../../../shared/records/basics.ts';
import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';

const sidecarVersion = 2;

/** An event as version 1 wrote it: some types carried match totals, others no details at all. */
type OldEvent = Omit<MatchEvent, 'type'> & {
  type: string;
  playerName?: string;
  weapon?: string;
  isFlashAssist?: boolean;
  kills?: number;
  deaths?: number;
  assists?: number;
  playerTeam?: Side;
  winTeam?: Side;
  ctScore?: number;
  tScore?: number;
};

/** Newer versions count as current: what they hold is not ours to change. */
export const isCurrentSidecar = ({ schemaVersion = 1 }: Sidecar) => schemaVersion >= sidecarVersion;

/**
 * The spread comes first, so unknown fields survive while the version, events and notes override
 * it.
 */
export const migrateSidecar = (sidecar: Sidecar): Sidecar => ({
  ...sidecar,
  schemaVersion: sidecarVersion,
  events: (sidecar.events ?? []).map(migrateEvent),
  notes: sidecar.notes ?? [],
});

/**
 * Each branch asks for the absence of a newer field or the presence of an old total, so an event
 * already in the new shape comes back as the same object.
 */
function migrateEvent(event: MatchEvent): MatchEvent {
  const old: OldEvent = event;
  const { timestamp, round, playerName = 'Unknown', ctScore = 0, tScore = 0 } = old;
  const basics = { timestamp, round };
  if (old.type === 'kill' && old.kills !== undefined && old.weapon === undefined) {
    // `||` rather than `??`: a stored 0 also becomes 1, since the event is itself a kill.
    const roundKillCount = old.kills || 1;
    return { type: 'kill', ...basics, playerName, weapon: 'unknown', isHeadshot: false, roundKillCount };
  }
  if (old.type === 'death' && old.deaths !== undefined) return { type: 'death', ...basics, playerName };
  if (old.type === 'assist' && old.assists !== undefined && old.isFlashAssist === undefined) {
    return { type: 'assist', ...basics, playerName, isFlashAssist: false };
  }
  if (old.type === 'roundStart' && old.playerTeam === undefined) {
    // No side was stored, so 'CT' fills the field.
    return { type: 'roundStart', ...basics, ctScore, tScore, playerTeam: 'CT' };
  }
  if (old.type === 'roundEnd' && old.winTeam === undefined) {
    return { type: 'roundEnd', ...basics, winTeam: 'CT', ctScore, tScore };
  }
  return event;
}

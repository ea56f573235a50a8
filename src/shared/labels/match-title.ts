/*
 * Builds a match's one-line heading from its metadata, falling back to the stored name and
 * creation time where map or timestamp is missing.
 */
import { formatDate } from '../format-date.ts';
import { mapDisplayName } from '../maps/map-names.ts';
import type { MatchMetadata } from '../records/sidecar.ts';

type Titled = { name: string; created: number; metadata: Partial<MatchMetadata> };

/** A match in one line: "Mirage 13–9 · Today 21:40", the player's own score first. */
export function matchTitle({ name, created, metadata }: Titled, nowMs = Date.now()): string {
  const { mapName, ctScore, tScore, playerTeam, timestamp } = metadata;
  const title = mapName ? mapDisplayName(mapName) : name;
  const hasScore = typeof ctScore === 'number' && typeof tScore === 'number';
  // With 9 for CT and 13 for T, a T player reads 13–9; any other team value puts CT first.
  const score = playerTeam === 'T' ? `${tScore}–${ctScore}` : `${ctScore}–${tScore}`;
  return `${title}${hasScore ? ` ${score}` : ''} · ${formatDate(timestamp || created, nowMs)}`;
}

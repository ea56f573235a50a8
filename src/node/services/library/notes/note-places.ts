/*
 * Adds callout names to a copy of a snapshot: where the player with povSteamId stood, or where a
 * grenade landed and was thrown from. Frames, snapshots that have a place and maps without
 * callouts come back unchanged.
 */
import type { MapCallouts } from '../../../../shared/maps/map-callouts.ts';
import type { Vector } from '../../../../shared/records/basics.ts';
import type { NoteSnapshot } from '../../../../shared/records/note.ts';

/** Null for a map without files. */
export type CalloutsOf = (map: string) => Pick<MapCallouts, 'labelAt'> | null;

/** Names where the moment happened, as players call it. */
export function withPlaces(snapshot: NoteSnapshot, calloutsOf: CalloutsOf): NoteSnapshot {
  if (snapshot.kind === 'frame' || snapshot.place) return snapshot;
  const callouts = calloutsOf(snapshot.map);
  if (!callouts) return snapshot;
  const labelAt = (point: Vector | undefined, inTheAir = false) =>
    (point && callouts.labelAt(point.x, point.y, point.z, inTheAir)) ?? undefined;
  if (snapshot.kind === 'positions') {
    const place = labelAt(snapshot.players.find(({ steamId }) => steamId === snapshot.povSteamId));
    return place ? { ...snapshot, place } : snapshot;
  }
  const { grenade, landing, origin } = snapshot;
  // A flash or HE grenade bursts above the ground, so its point is looked up as one in the air.
  const place = labelAt(landing, grenade === 'flash' || grenade === 'he');
  const throwFrom = labelAt(origin);
  return { ...snapshot, ...(place && { place }), ...(throwFrom && { throwFrom }) };
}

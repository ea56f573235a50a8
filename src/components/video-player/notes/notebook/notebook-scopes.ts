/*
 * Decides which notes a part of the notebook holds, and what that part is called. Both functions
 * switch over the same `kind`, so a new scope needs a case in each.
 */
import { mapDisplayName } from '../../../../shared/maps/map-names.ts';
import type { NotebookEntry } from './notebook-entry.ts';

/** A part of the notebook. */
export type NotebookScope =
  | { kind: 'all' | 'pros' | 'coaches' | 'reviews' }
  | { kind: 'lineups'; map?: string; place?: string }
  | { kind: 'map' | 'pro-utility'; map: string }
  | { kind: 'place'; map: string; place: string }
  | { kind: 'tag'; tag: string };

type Scoped = Pick<NotebookEntry, 'kind' | 'mapName' | 'place' | 'proMatch' | 'author' | 'review' | 'tagKeys'>;

export function isInScope(entry: Scoped, scope: NotebookScope): boolean {
  switch (scope.kind) {
    case 'all':
      return true;
    case 'lineups': {
      // A map or place that the scope leaves out defaults to the entry's own, so that comparison
      // holds by itself. `{ map: 'de_nuke' }` takes throws from any place on Nuke.
      const { map = entry.mapName, place = entry.place } = scope;
      return entry.kind === 'throw' && map === entry.mapName && place === entry.place;
    }
    case 'pros':
      return Boolean(entry.proMatch);
    case 'coaches':
      return Boolean(entry.author);
    case 'reviews':
      return Boolean(entry.review);
    case 'map':
      return entry.mapName === scope.map;
    case 'place':
      return entry.mapName === scope.map && entry.place === scope.place;
    // Compared exactly, so the scope has to carry a key as `tagKey` makes it: `early`, not
    // `#Early`.
    case 'tag':
      return entry.tagKeys.includes(scope.tag);
    // No notebook entry belongs here, whatever its map.
    case 'pro-utility':
      return false;
  }
}

export function scopeTitle(scope: NotebookScope): string {
  switch (scope.kind) {
    case 'all':
      return 'All notes';
    case 'lineups':
      // Without a map, a place alone doesn't show in the title.
      if (!scope.map) return 'Your lineups';
      return `Lineups, ${[mapDisplayName(scope.map), scope.place].filter(Boolean).join(' · ')}`;
    case 'pros':
      return 'On pro matches';
    case 'coaches':
      return 'From coaches';
    case 'reviews':
      return 'Your reviews';
    case 'map':
      return mapDisplayName(scope.map);
    case 'place':
      return `${mapDisplayName(scope.map)} · ${scope.place}`;
    case 'tag':
      return `#${scope.tag}`;
    case 'pro-utility':
      return `Pro utility on ${mapDisplayName(scope.map)}`;
  }
}

/** Display names that differ from the usual rendering of an engine map name. */
const mapNames: Readonly<Record<string, string>> = { de_cbble: 'Cobblestone' };

/** The maps a board can show. */
export const boardMaps = [
  'de_ancient',
  'de_anubis',
  'de_cache',
  'de_cbble',
  'de_dust2',
  'de_inferno',
  'de_mirage',
  'de_nuke',
  'de_overpass',
  'de_train',
  'de_vertigo',
] as const;

/** What players call a map: "Dust 2" for `de_dust2`. Takes a path too, as the game names workshop maps. */
export function mapDisplayName(engineName: string): string {
  const name = engineName.slice(engineName.lastIndexOf('/') + 1).toLowerCase();
  if (Object.hasOwn(mapNames, name)) return mapNames[name]!;
  return name
    .replace(/^[a-z]{2}_/, '')
    .replace(/([a-z])(\d)/g, '$1 $2')
    .split(/[_ ]+/)
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1))
    .join(' ');
}

/** Demos from elsewhere name their map as they like: only such a name may become part of a path. */
export const isSafeMapName = (name: string) => /^[a-z0-9_]+$/.test(name);

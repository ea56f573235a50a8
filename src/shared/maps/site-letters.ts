export type SiteLetter = 'A' | 'B';

/** The letter of bombsite number 1: the game numbers the sites of most maps against their letters. */
const firstSite: Readonly<Record<string, SiteLetter>> = {
  de_ancient: 'A',
  de_anubis: 'B',
  de_cache: 'A',
  de_cbble: 'A',
  de_dust2: 'B',
  de_inferno: 'B',
  de_mirage: 'B',
  de_nuke: 'B',
  de_overpass: 'A',
};

/** Names a bombsite by its number in the nav grid and the site outlines. */
export function siteLetterOf(map: string, site: number): SiteLetter | undefined {
  const first = Object.hasOwn(firstSite, map) ? firstSite[map] : undefined;
  if (!first || (site !== 1 && site !== 2)) return undefined;
  if (site === 1) return first;
  return first === 'A' ? 'B' : 'A';
}

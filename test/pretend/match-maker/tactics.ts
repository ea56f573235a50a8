/*
 * Holds the plans for each pretend map as plain data: how the terrorists may attack and where each
 * defender stands. There is no logic here. The places are ordinary strings, so the compiler does
 * not notice a misspelt region id; check each against the map when changing one.
 */
import type { SiteLetter } from '../../../src/shared/maps/place-resolver.ts';
import type { PretendMap } from '../maps/map-maker.ts';

/** How terrorists take a site; all places are region ids. */
export type Attack = {
  name: string;
  site: SiteLetter;
  /** Where they gather, split evenly. */
  lanes: string[];
  /**
   * Regions too, as is the fire below: several for smoke, but a single one for fire.
   */
  smokes: string[];
  fire: string;
  /** Seconds into the round. */
  startsAt: number;
};

/**
 * Holds may name the middle as their site, while an attack has to go for a site letter.
 */
export type Tactics = {
  attacks: Attack[];
  /** One for each defender. */
  holds: { site: SiteLetter | 'mid'; spots: string[]; watch: string }[];
  mid: string;
};

/**
 * The record type demands an entry for every pretend map. A lane listed twice counts twice in an
 * even split: with apartments, apartments and catwalk, two thirds go through the apartments. Both
 * maps have five holds, two for each site and one for the middle, so a change in the number of
 * defenders needs a change here. Start times are seconds, not ticks: 38 is tick 2432 of the round.
 */
export const tacticsOf: Record<PretendMap, Tactics> = {
  de_mirage: {
    mid: 'middle',
    attacks: [
      {
        name: 'A split over ramp, palace and connector',
        site: 'A',
        lanes: ['tramp', 'palace-interior', 'middle'],
        smokes: ['ct', 'stairs', 'jungle'],
        fire: 'triple',
        startsAt: 38,
      },
      { name: 'A rush over ramp', site: 'A', lanes: ['tramp'], smokes: ['stairs'], fire: 'default', startsAt: 14 },
      {
        name: 'B over apartments and short',
        site: 'B',
        lanes: ['apartments', 'apartments', 'catwalk'],
        smokes: ['shop', 'short'],
        fire: 'bench',
        startsAt: 34,
      },
      {
        name: 'mid to B',
        site: 'B',
        lanes: ['middle', 'underpass'],
        smokes: ['snipers-nest', 'shop'],
        fire: 'truck',
        startsAt: 45,
      },
    ],
    holds: [
      { site: 'A', spots: ['firebox', 'triple', 'default'], watch: 'tetris' },
      { site: 'A', spots: ['ticket', 'stairs', 'ct'], watch: 'scaffolding' },
      { site: 'mid', spots: ['snipers-nest', 'connector', 'jungle'], watch: 'middle' },
      { site: 'B', spots: ['bench', 'bombsite-b'], watch: 'b-balcony' },
      { site: 'B', spots: ['shop', 'short', 'truck'], watch: 'catwalk' },
    ],
  },
  de_nuke: {
    mid: 'outside',
    attacks: [
      {
        name: 'A over hut, squeaky and main',
        site: 'A',
        lanes: ['lobby', 'lobby', 'big-box'],
        smokes: ['heaven', 'hell'],
        fire: 'hell',
        startsAt: 32,
      },
      { name: 'A rush over hut', site: 'A', lanes: ['lobby'], smokes: ['heaven'], fire: 'bombsite-a', startsAt: 16 },
      {
        name: 'B over ramp and secret',
        site: 'B',
        lanes: ['control', 'ramp', 'outside'],
        smokes: ['decon', 'tunnels'],
        fire: 'doors',
        startsAt: 40,
      },
      {
        name: 'B over ramp',
        site: 'B',
        lanes: ['vending', 'trophy'],
        smokes: ['decon'],
        fire: 'doors',
        startsAt: 25,
      },
    ],
    holds: [
      { site: 'A', spots: ['heaven', 'hell'], watch: 'hut' },
      { site: 'A', spots: ['bombsite-a', 'hell'], watch: 'squeaky' },
      { site: 'mid', spots: ['garage', 'ct-red', 'outside'], watch: 'silo' },
      { site: 'B', spots: ['bottom-ramp', 'doors'], watch: 'ramp' },
      { site: 'B', spots: ['bombsite-b', 'decon'], watch: 'doors' },
    ],
  },
};

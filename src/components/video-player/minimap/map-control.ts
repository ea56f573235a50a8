import type { LegendModel } from './legend-card.tsx';
import type { SeenGround } from './ground/los-raster.ts';
import type { Sight } from './layers/paint-round.ts';

/** What map control adds to the board. Each part is missing while it isn't known. */
export type MapControl = {
  /** Which ground the teams see. */
  seen?: SeenGround;
  /** Whom a team knows of, for its fog of war. */
  sight?: Sight;
  legend?: LegendModel;
};

/** Nothing simulates map control yet. */
export const noMapControl: MapControl = {};

import type { LegendModel } from './legend-card.tsx';
import type { SeenGround } from './los-raster.ts';
import type { Sight } from './paint-board.ts';

/** What map control adds to the board. Each part is missing while it isn't known. */
export type MapLayers = {
  /** Which ground the teams see. */
  seen?: SeenGround;
  /** Whom a team knows of, for its fog of war. */
  sight?: Sight;
  legend?: LegendModel;
};

/** Nothing simulates map control yet. */
export const noMapLayers: MapLayers = {};

/** Which events the bar marks, and the keys jump to. */
export type EventFilters = {
  kills: boolean;
  deaths: boolean;
  bombs: boolean;
  openingDuels: { enabled: boolean; kills: boolean; deaths: boolean };
  notes: boolean;
};

export const allEvents: EventFilters = {
  kills: true,
  deaths: true,
  bombs: true,
  openingDuels: { enabled: true, kills: true, deaths: true },
  notes: true,
};

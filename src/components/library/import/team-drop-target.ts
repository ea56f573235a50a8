import { createStore } from 'zustand/vanilla';

/** A team's page that takes dropped demos for the team. */
export type TeamDropTarget = {
  teamName: string;
  /** The match that is open. */
  matchLabel?: string;
  onDropDemoPaths(paths: string[]): void;
};

/** At most one at a time: the page sets it while it is open. */
export const teamDropTarget = createStore<{ target?: TeamDropTarget }>(() => ({}));

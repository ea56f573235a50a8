import { createStore } from 'zustand/vanilla';

/** What goes on in single rows. */
export const rowSession = createStore<{
  /** Id of the row under the pointer. */
  pointed?: string;
  /** Id of the folder or match whose name is being typed. */
  renaming?: string;
  /** Id of a folder that has just been made. */
  created?: string;
  /** A folder with something in it: the user has to know where that goes. */
  deleting?: { id: string; name: string; matches: number; into: string };
}>(() => ({}));

import { createStore } from 'zustand/vanilla';

/** The coaching link that a live session ties the list to: all other matches rest. */
export const liveLink = createStore<{ linkId?: string; transferId?: string }>(() => ({}));

import type { KeyboardEvent } from 'react';

/** The list's own verbs; moving about and selecting are the tree's. */
export type ListVerb = 'keep' | 'file' | 'delete' | 'rename' | 'search' | 'leave';

const verbs: Record<string, ListVerb> = {
  '1': 'keep',
  '!': 'file',
  f: 'file',
  F: 'file',
  '2': 'delete',
  '3': 'delete',
  Delete: 'delete',
  F2: 'rename',
  '/': 'search',
  Escape: 'leave',
};

/** Other keys for the tree's own. */
export const treeAliases = {
  s: 'ArrowDown',
  j: 'ArrowDown',
  w: 'ArrowUp',
  k: 'ArrowUp',
  d: 'ArrowRight',
  a: 'ArrowLeft',
  x: ' ',
};

/** With Ctrl, Alt or Meta a key belongs to others: Ctrl+F must not file, nor Ctrl+2 delete. */
export function listVerb(event: Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'altKey' | 'metaKey'>): ListVerb | undefined {
  return event.ctrlKey || event.altKey || event.metaKey ? undefined : verbs[event.key];
}

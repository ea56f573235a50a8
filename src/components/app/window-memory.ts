import { useSyncExternalStore } from 'react';
import { client } from './rpc/procedures.ts';

let memory: Readonly<Record<string, unknown>> = {};

/** Screens read what they remember while they are drawn, so it is all fetched before the first one. */
export async function recallWindowMemory() {
  try {
    memory = await client.app.windowMemory.query();
  } catch (error) {
    console.warn('The window starts afresh:', error);
  }
}

/** Once more after a lost connection, which may have taken the value with it. */
async function keep(name: string, value: unknown, isLastTry = false): Promise<void> {
  try {
    await client.app.remember.mutate({ name, value });
  } catch (error) {
    // A newer one is on its way.
    if (memory[name] !== value) return;
    if (!isLastTry) return keep(name, value, true);
    console.warn(`${name} was not kept:`, error);
  }
}

export type Remembered<Value> = {
  get(): Value;
  set(value: Value): void;
  subscribe(listener: () => void): () => void;
  use(): Value;
};

/** Whether a stored value has the shape of the first one. Where that had nothing, anything may follow. */
function isLike(value: unknown, initial: unknown): boolean {
  if (initial === null || initial === undefined) return true;
  if (value === null || typeof value !== typeof initial || Array.isArray(value) !== Array.isArray(initial))
    return false;
  if (typeof initial !== 'object' || Array.isArray(initial)) return true;
  return Object.entries(initial).every(([key, part]) => isLike((value as Record<string, unknown>)[key], part));
}

/**
 * View state that outlives a restart:
 *
 *     const panel = remembered('tolvanex.notes-panel.v1', { open: true });
 *
 * A value of another shape gets the next version's name; a damaged one counts as missing.
 */
export function remembered<Value>(name: `tolvanex.${string}.v${number}`, initial: Value): Remembered<Value> {
  const listeners = new Set<() => void>();
  const get = () => (name in memory && isLike(memory[name], initial) ? (memory[name] as Value) : initial);
  const subscribe = (listener: () => void) => {
    listeners.add(listener);
    return () => {
      listeners.delete(listener);
    };
  };
  return {
    get,
    subscribe,
    set(value) {
      memory = { ...memory, [name]: value };
      void keep(name, value);
      for (const listener of listeners) listener();
    },
    use: () => useSyncExternalStore(subscribe, get),
  };
}

import { createRequire } from 'node:module';

/** A general reader of game recordings, to hold ours against. */
export type SecondReader = { parseTicks(path: string, properties: string[], ticks?: number[]): unknown };

function load(): SecondReader | undefined {
  try {
    return createRequire(import.meta.url)('@laihoe/demoparser2-linux-x64-gnu') as SecondReader;
  } catch {
    // It is published for this one system only.
    return undefined;
  }
}

export const secondReader = load();

import { readFile } from 'node:fs/promises';
import { type KeyValues, parse } from 'kvparser';

export type { KeyValues };

/** Steam's own settings files; undefined when one is missing or makes no sense. */
export async function readKeyValues(path: string): Promise<KeyValues | undefined> {
  try {
    return parse(await readFile(path, 'utf8'));
  } catch {
    return undefined;
  }
}

/** What lies under these keys. Steam has changed the case of some over the years. */
export function valueAt(values: KeyValues | undefined, ...keys: readonly string[]): KeyValues | string | undefined {
  let found: KeyValues | string | undefined = values;
  for (const key of keys) {
    if (typeof found !== 'object') return undefined;
    const record: KeyValues = found;
    const spelled = key in record ? key : Object.keys(record).find((name) => name.toLowerCase() === key.toLowerCase());
    found = spelled === undefined ? undefined : record[spelled];
  }
  return found;
}

export function textAt(values: KeyValues | undefined, ...keys: readonly string[]): string | undefined {
  const found = valueAt(values, ...keys);
  return typeof found === 'string' && found !== '' ? found : undefined;
}

export function recordAt(values: KeyValues | undefined, ...keys: readonly string[]): KeyValues {
  const found = valueAt(values, ...keys);
  return typeof found === 'object' ? found : {};
}

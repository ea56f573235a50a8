/**
 * Describes parsed key-value text as nested records of strings, where a key may be absent.
 */
declare module 'kvparser' {
  export type KeyValues = { [key: string]: string | KeyValues | undefined };
  export function parse(text: string): KeyValues;
}

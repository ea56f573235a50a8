/*
 * Decodes game events in two stages. `learn` takes the announcement and remembers, by id, the name
 * and keys of the wanted events; `read` then pairs the values of an event with those keys by
 * position. `learn` has to run first, since an event with an unknown id gives undefined.
 */
import { readMessage } from './protobuf.ts';

type EventValue = string | number | boolean | bigint;
export type GameEvent = { name: string; values: Record<string, EventValue> };

/** The game announces once which events exist and what they carry; events then only list their values. */
export class GameEventReader {
  private readonly known = new Map<number, { name: string; keys: string[] }>();
  private readonly wanted: ReadonlySet<string>;

  constructor(wanted: ReadonlySet<string>) {
    this.wanted = wanted;
  }

  learn(message: Uint8Array) {
    readMessage(message, (field, reader) => {
      if (field !== 1) return;
      let id = 0;
      let name = '';
      const keys: string[] = [];
      readMessage(reader.block(), (eventField, event) => {
        if (eventField === 1) id = event.varint();
        else if (eventField === 2) name = event.text();
        else if (eventField === 3) {
          readMessage(event.block(), (keyField, key) => {
            if (keyField === 2) keys.push(key.text());
          });
        }
      });
      // Stored only after the whole block is read, when id, name and keys are complete. A repeated
      // id replaces the earlier entry.
      if (this.wanted.has(name)) this.known.set(id, { name, keys });
    });
  }

  read(message: Uint8Array): GameEvent | undefined {
    let event: { name: string; keys: string[] } | undefined;
    const values: Record<string, EventValue> = {};
    let at = 0;
    readMessage(message, (field, reader) => {
      // The id must precede the values: those that arrive before it are ignored.
      if (field === 2) event = this.known.get(reader.varint());
      else if (field === 3 && event) {
        // Counts up even for surplus values, which have no key and are dropped.
        const key = event.keys[at++];
        const block = reader.block();
        if (key !== undefined) values[key] = readValue(block);
      }
    });
    return event && { name: event.name, values };
  }
}

function readValue(message: Uint8Array): EventValue {
  // Stays 0 if no known field is present; if there are several, the last one wins.
  let value: EventValue = 0;
  readMessage(message, (field, reader) => {
    if (field === 2) value = reader.text();
    else if (field === 3) value = reader.float();
    else if (field >= 4 && field <= 6) value = reader.int();
    else if (field === 7) value = reader.bool();
    else if (field === 8) value = reader.bigint();
  });
  return value;
}

/*
 * Writes a demo file: the start commands from the constructor, one packet for each tick, then a
 * stop command and a summary. `spawn`, `set` and `remove` maintain the current world and, beside
 * it, what changed in the tick. `nextTick` encodes those changes with the queued messages and
 * empties both. One bit writer serves all encoding, so each body is taken out of it before another
 * is begun. Commands gather in memory and are flushed to disk in large pieces.
 */
import { closeSync, openSync, writeSync } from 'node:fs';
import { messageTypes } from '../../../native/tolvanex-demo-entities/recording/recording-reader.ts';
import { commandKinds } from '../../../native/tolvanex-demo-entities/recording/command-file.ts';
import { BitWriter } from './bit-writer.ts';
import { ClassWriter, describeClasses, type Values } from './class-writer.ts';
import { entityClasses, gameEvents, type ClassName, type EventName } from './game-classes.ts';
import { packSnappy } from './pack-snappy.ts';
import { Fixed64, Float, message, varint, type MessageField } from './protobuf.ts';

export type Person = { name: string; steamId: bigint };

/** An entity of the recording. Change it through the writer. */
export type Spawned = { readonly index: number; readonly serial: number; readonly cls: ClassName; values: Values };

type Options = {
  path: string;
  mapName: string;
  people: readonly Person[];
  tickrate?: number;
  /** Ticks between packets that repeat the whole world. */
  fullPacketTicks?: number;
  /** Some builds of the game leave events out of their recordings. */
  missingEvents?: readonly EventName[];
};

/**
 * Set in the command kind when the body is packed.
 */
const packedFlag = 64;
/** Smaller commands are not worth packing. */
const packFromBytes = 128;
const chunkBytes = 4 << 20;
const baselineTable = 'instancebaseline';
/** The server has run for a while before a match begins. */
const serverStartTick = 1000;

/**
 * For a new entity, `values` is the entity's own object and `before` stays empty. For others,
 * `values` has only the fields set in this tick, and `before` has what they were when it began.
 */
type Change = { entity: Spawned; isNew: boolean; values: Values; before: Values };

/** Writes a recording in the game's own format: what changes in a tick, tick by tick. */
export class RecordingWriter {
  tick = 1;
  readonly tickrate: number;
  private readonly file: number;
  private readonly chunks: Uint8Array[] = [];
  /**
   * Together with `written` this gives the file position of the next command.
   */
  private chunkedBytes = 0;
  private written = 0;
  private readonly classes = new Map(entityClasses.map((name) => [name, new ClassWriter(name)]));
  private readonly entities = new Map<number, Spawned>();
  private readonly changes = new Map<number, Change>();
  private readonly removed = new Set<number>();
  private messages: [type: number, body: Uint8Array][] = [];
  private readonly fullPacketTicks: number;
  private readonly missingEvents: readonly EventName[];
  private readonly bits = new BitWriter();
  /**
   * Goes up with each spawn, so an old handle does not match a later entity at the same index. It
   * is sent in 17 bits.
   */
  private serial = 1;

  constructor({ path, mapName, people, tickrate = 64, fullPacketTicks = 3840, missingEvents = [] }: Options) {
    this.missingEvents = missingEvents;
    this.tickrate = tickrate;
    this.fullPacketTicks = fullPacketTicks;
    this.file = openSync(path, 'w');
    // The zeros keep room for the position of the summary, which `finish` fills in.
    this.put(Buffer.concat([Buffer.from('PBDEMS2\0'), Buffer.alloc(8)]));
    this.writeStart(mapName, people);
  }

  get serverTick(): number {
    return serverStartTick + this.tick;
  }

  spawn(cls: ClassName, index: number, values: Values = {}): Spawned {
    // Copied, because `set` later changes these values in place.
    const entity: Spawned = { index, serial: this.serial++, cls, values: { ...values } };
    this.entities.set(index, entity);
    this.changes.set(index, { entity, isNew: true, values: entity.values, before: {} });
    return entity;
  }

  has(index: number): boolean {
    return this.entities.has(index);
  }

  /** What other entities call this one. */
  handle({ serial, index }: Spawned): number {
    // Serial 3 at index 100 gives 49252. Multiplying avoids the 32-bit limit of a shift; the index
    // must stay below 16384.
    return serial * 2 ** 14 + index;
  }

  set(entity: Spawned, values: Values) {
    // The entity must still be in the world, or an update would be recorded for an index that has
    // none.
    let change = this.changes.get(entity.index);
    if (!change) {
      change = { entity, isNew: false, values: {}, before: {} };
      this.changes.set(entity.index, change);
    }
    for (const name in values) {
      // A new entity shares its values with its change, so the assignment below is enough for it.
      if (!change.isNew) {
        // Only the first change of a field in a tick saves the old value, so later ones don't
        // overwrite the state from the start of the tick.
        if (!(name in change.values)) change.before[name] = entity.values[name]!;
        change.values[name] = values[name]!;
      }
      entity.values[name] = values[name]!;
    }
  }

  remove(entity: Spawned) {
    // Works by index alone, so the entity passed must be the one that has the index now.
    this.changes.delete(entity.index);
    this.entities.delete(entity.index);
    this.removed.add(entity.index);
  }

  event(name: EventName, values: Record<string, string | number | boolean>) {
    if (this.missingEvents.includes(name)) return;
    // Each type of value has its own field in the message.
    const parts = Object.entries(gameEvents[name]).map(([key, type]: [string, number]): MessageField => {
      // Keys come from the event's description: those left out become an empty string or 0, and
      // those it doesn't know are ignored.
      const value = values[key] ?? (type === 1 ? '' : 0);
      return [3, message([1, type], [type + 1, type === 2 ? new Float(Number(value)) : value])];
    });
    // The id is the event's position in gameEvents, as in the list that `writeStart` sends.
    this.message(messageTypes.gameEvent, message([2, Object.keys(gameEvents).indexOf(name)], ...parts));
  }

  message(type: number, body: Uint8Array) {
    this.messages.push([type, body]);
  }

  /** Ends the tick. */
  nextTick() {
    // Events go before the entity update and other messages after it; within each group the order
    // of the calls is kept.
    const early = this.messages.filter(([type]) => type === messageTypes.gameEvent);
    const late = this.messages.filter(([type]) => type !== messageTypes.gameEvent);
    const netTick = message([1, this.serverTick]);
    this.packet(commandKinds.packet, this.tick, [
      ...early,
      [messageTypes.netTick, netTick],
      [messageTypes.packetEntities, this.tick === 1 ? this.world() : this.delta()],
      ...late,
    ]);
    // Repeats the state after this tick's changes. With the defaults that is every 3840 / 64 = 60
    // seconds.
    if (this.tick % this.fullPacketTicks === 0) this.fullPacket(netTick);
    this.messages = [];
    this.changes.clear();
    this.removed.clear();
    this.tick++;
  }

  finish() {
    this.command(commandKinds.stop, this.tick, new Uint8Array());
    // Taken between the stop command and the summary, so it is where the summary begins.
    const infoAt = this.written + this.chunkedBytes;
    // `tick` is already one past the last tick written. After 128 ticks at 64 per second, the
    // summary says 2 seconds.
    const lastTick = this.tick - 1;
    this.command(2, this.tick, message([1, new Float(lastTick / this.tickrate)], [2, lastTick], [3, lastTick]));
    // Has to come before the pointer is written. If nothing has been flushed yet, the header's
    // zeros would otherwise land on top of it.
    this.flush();
    const pointer = Buffer.alloc(4);
    pointer.writeUInt32LE(infoAt);
    writeSync(this.file, pointer, 0, 4, 8);
    closeSync(this.file);
  }

  private writeStart(mapName: string, people: readonly Person[]) {
    this.command(
      commandKinds.header,
      -1,
      message(
        [1, 'PBDEMS2\0'],
        [2, 14160],
        [3, 'Pretend server'],
        [4, 'SourceTV Demo'],
        [5, mapName],
        [6, 'csgo'],
        [11, 'valve_demo_2'],
        [13, 10772],
        [15, serverStartTick],
      ),
    );
    const info = message(
      [1, 14160],
      [10, 64],
      [11, entityClasses.length],
      [13, new Float(1 / this.tickrate)],
      [14, 'csgo'],
      [15, mapName],
    );
    this.packet(commandKinds.signonPacket, -1, [[messageTypes.serverInfo, info]]);
    // The position serves as the event's id, so gameEvents must not change its order during a
    // recording.
    const events = Object.entries(gameEvents).map(([name, keys], id): MessageField => {
      const described = Object.entries(keys).map(([key, type]): MessageField => [3, message([1, type], [2, key])]);
      return [1, message([1, id], [2, name], ...described)];
    });
    this.packet(commandKinds.signonPacket, -1, [
      [messageTypes.createStringTable, this.table(baselineTable, this.baselines())],
      [messageTypes.createStringTable, this.table('userinfo', userInfo(people))],
      [messageTypes.gameEventList, message(...events)],
    ]);
    this.command(commandKinds.sendTables, -1, message([1, describeClasses()]));
    // Class ids are positions in entityClasses; the baselines and `create` count the same way.
    const classes = entityClasses.map((name, id): MessageField => [1, message([1, id], [2, name], [3, name])]);
    this.command(commandKinds.classInfo, -1, message(...classes));
  }

  /** New entities start from nothing here: an update without fields. */
  private baselines(): Row[] {
    return entityClasses.map((name, id) => {
      this.classes.get(name)!.write(this.bits, {}, {});
      return [String(id), this.bits.take()];
    });
  }

  private delta(): Buffer {
    const indexes = [...new Set([...this.removed, ...this.changes.keys()])].toSorted((a, b) => a - b);
    let before = -1;
    let count = 0;
    const enter = (index: number) => {
      // Only the gap to the previous index is sent, which is why indices must ascend: 3 and 7 are
      // written as 3 and 3.
      this.bits.bitVarint(index - before - 1);
      before = index;
      count++;
    };
    for (const index of indexes) {
      // An index that was removed and spawned again in this tick has a change, so it is written as
      // a creation and not as a removal.
      const change = this.changes.get(index);
      if (!change) {
        enter(index);
        this.bits.bits(2, 3);
      } else if (change.isNew) {
        enter(index);
        this.create(change.entity);
      } else {
        enter(index);
        this.bits.bits(2, 0);
        this.classes.get(change.entity.cls)!.write(this.bits, change.values, change.before);
      }
    }
    return this.entityMessage(count, true);
  }

  private world(): Buffer {
    let before = -1;
    // Reads the entities and not the changes, so it gives the whole state whenever it is called.
    const entities = [...this.entities.values()].toSorted((a, b) => a.index - b.index);
    for (const entity of entities) {
      this.bits.bitVarint(entity.index - before - 1);
      before = entity.index;
      this.create(entity);
    }
    return this.entityMessage(entities.length, false);
  }

  private create({ cls, serial, values }: Spawned) {
    this.bits.bits(2, 2);
    // Uses as many bits as the number of classes needs: 20 classes would take 5.
    this.bits.bits(Math.floor(Math.log2(entityClasses.length)) + 1, entityClasses.indexOf(cls));
    this.bits.bits(17, serial);
    this.bits.varint(0);
    this.classes.get(cls)!.write(this.bits, values, undefined);
  }

  private entityMessage(count: number, isDelta: boolean): Buffer {
    return message([1, 2048], [2, count], [3, isDelta], [5, 0], [7, this.bits.take()], [12, this.serverTick]);
  }

  private fullPacket(netTick: Uint8Array) {
    // With baselines and the whole world in it, this command does not build on earlier updates.
    const rows = this.baselines().map(([key, value]): MessageField => [2, message([1, key], [2, value])]);
    const tables = message([1, message([1, baselineTable], ...rows)]);
    const world = this.packetBody([
      [messageTypes.netTick, netTick],
      [messageTypes.packetEntities, this.world()],
    ]);
    this.command(commandKinds.fullPacket, this.tick, message([1, tables], [2, world]));
  }

  private packet(kind: number, tick: number, messages: readonly [type: number, body: Uint8Array][]) {
    this.command(kind, tick, this.packetBody(messages));
  }

  private packetBody(messages: readonly [type: number, body: Uint8Array][]): Buffer {
    // The bodies must be finished before this loop, since they are made with the same bit writer.
    for (const [type, body] of messages) {
      this.bits.bitVarint(type);
      this.bits.varint(body.length);
      this.bits.block(body);
    }
    return message([3, this.bits.take()]);
  }

  private table(name: string, rows: readonly Row[]): Buffer {
    for (const [key, value] of rows) {
      this.bits.bits(3, 0b011);
      this.bits.text(key);
      this.bits.bool(true);
      // Seventeen bits for the length limit a row to 131071 bytes.
      this.bits.bits(17, value.length);
      this.bits.block(value);
    }
    return message([1, name], [2, rows.length], [7, this.bits.take()]);
  }

  private command(kind: number, tick: number, body: Uint8Array) {
    const isPacked = body.length >= packFromBytes;
    const data = isPacked ? packSnappy(body) : body;
    this.put(varint(isPacked ? kind | packedFlag : kind));
    // Turns the -1 of the start commands into 4294967295, which takes five bytes; as a negative it
    // would take ten.
    this.put(varint(tick >>> 0));
    // This is the length as stored, after packing.
    this.put(varint(data.length));
    this.put(data);
  }

  private put(bytes: Uint8Array) {
    // Keeps the array itself until the flush, so it must not be changed after this.
    this.chunks.push(bytes);
    this.chunkedBytes += bytes.length;
    if (this.chunkedBytes >= chunkBytes) this.flush();
  }

  private flush() {
    const bytes = Buffer.concat(this.chunks);
    // The position is given outright, so pieces line up whatever else was written to the file.
    writeSync(this.file, bytes, 0, bytes.length, this.written);
    this.written += bytes.length;
    this.chunks.length = 0;
    this.chunkedBytes = 0;
  }
}

type Row = [key: string, value: Uint8Array];

/**
 * Row keys are slots, so the order of the people has to match that of the controllers. The id
 * fills two fields, and a bot has 0 in both.
 */
const userInfo = (people: readonly Person[]): Row[] =>
  people.map(({ name, steamId }, slot) => [
    String(slot),
    message([1, name], [2, new Fixed64(steamId)], [3, slot], [4, new Fixed64(steamId)]),
  ]);

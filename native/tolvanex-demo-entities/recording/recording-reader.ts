import { messageOf } from '../../../src/shared/error-message.ts';
import { BitReader } from './bit-reader.ts';
import { CommandFile, commandKinds, type Command } from './command-file.ts';
import { Entities, type EntityWatcher } from './entities.ts';
import { EntityClass } from './entity-class.ts';
import { GameEventReader, type GameEvent } from './game-events.ts';
import { FieldReader, readMessage } from './protobuf.ts';
import { readSerializers, type FieldInfo } from './serializers.ts';
import { unpackSnappyOnce } from './snappy.ts';
import { StringTables } from './string-tables.ts';

type ServerInfo = { mapName: string; tickIntervalS: number };

export type RecordingHandlers = {
  wantedEvents: ReadonlySet<string>;
  /** Further messages to hand out, by type. They are gone when the handler returns. */
  wantedMessages?: ReadonlySet<number>;
  server?(info: ServerInfo): void;
  /** Called once a class: choose the fields to keep, and who follows its entities. */
  classKnown?(cls: EntityClass): EntityWatcher | undefined;
  event?(event: GameEvent): void;
  message?(type: number, message: Uint8Array): void;
  /** All packets of the tick have been read. */
  tickEnded?(tick: number): void;
};

export const messageTypes = {
  netTick: 4,
  serverInfo: 40,
  createStringTable: 44,
  updateStringTable: 45,
  packetEntities: 55,
  gameEventList: 205,
  gameEvent: 207,
  fireBullets: 452,
} as const;

const readHere: ReadonlySet<number> = new Set([
  messageTypes.netTick,
  messageTypes.serverInfo,
  messageTypes.createStringTable,
  messageTypes.updateStringTable,
  messageTypes.packetEntities,
  messageTypes.gameEventList,
  messageTypes.gameEvent,
]);

const baselineTable = 'instancebaseline';
/** Packets come at nearly every tick. */
const longestStepTicks = 3840;

/** Stretches of ticks in which the world could not be followed. */
export type Gap = { fromTick: number; toTick: number; reason: string };

/** Reads a game recording from start to end and tells its handlers what happens. */
export class RecordingReader {
  /** The recording's tick; −1 before the match data starts. */
  tick = -1;
  /** The server's own tick, on which the game's times stand. */
  serverTick = 0;
  readonly gaps: Gap[] = [];
  readonly entities: Entities;
  private readonly tables: StringTables;
  private readonly events: GameEventReader;
  private readonly handlers: RecordingHandlers;
  private readonly packet = new BitReader(1 << 20);
  /** Each message is read before the next one takes its place. */
  private message = new Uint8Array(1 << 16);
  private serializers: ReadonlyMap<string, FieldInfo[]> = new Map();
  private lost: Gap | undefined;
  private lastToldTick = -1;

  constructor(handlers: RecordingHandlers) {
    this.handlers = handlers;
    this.events = new GameEventReader(handlers.wantedEvents);
    this.tables = new StringTables((table, key, value) => {
      if (table === baselineTable) this.entities.setBaseline(key, value);
    });
    this.entities = new Entities((row) => this.tables.value(baselineTable, row));
  }

  /** The world is not what it was at this tick, but at an earlier one. */
  get isLost(): boolean {
    return this.lost !== undefined;
  }

  read(path: string) {
    const file = new CommandFile(path);
    try {
      for (let command = file.next(); command && command.kind !== commandKinds.stop; command = file.next()) {
        const tick = this.tickOf(command);
        if (tick !== this.tick) this.endTick();
        this.tick = tick;
        // Most of what is not read here is large: leave it packed.
        if (this.needs(command.kind)) this.readOrLose(command);
        this.entities.announce();
      }
      this.endTick();
    } finally {
      file.close();
    }
  }

  /** One damaged number would stretch the match over months: a leap counts once the next command confirms it. */
  private tickOf({ tick }: Command): number {
    const follows = (before: number) => tick >= before && tick <= before + longestStepTicks;
    const isTrusted = follows(this.tick) || follows(this.lastToldTick);
    this.lastToldTick = tick;
    return isTrusted ? tick : this.tick;
  }

  private needs(kind: number): boolean {
    if (kind === commandKinds.fullPacket) return this.lost !== undefined || this.entities.isEmpty;
    return (
      kind === commandKinds.packet ||
      kind === commandKinds.signonPacket ||
      kind === commandKinds.sendTables ||
      kind === commandKinds.classInfo
    );
  }

  private endTick() {
    if (this.lost) this.lost.toTick = Math.max(this.lost.toTick, this.tick);
    if (this.tick >= 0) this.handlers.tickEnded?.(this.tick);
  }

  /**
   * Damage costs the world until the next full packet, not the match. Before there is a world, nothing can be
   * saved.
   */
  private readOrLose({ kind, packed, body }: Command) {
    try {
      this.readCommand(kind, packed ? unpackSnappyOnce(body) : body);
    } catch (error) {
      if (this.entities.isEmpty) throw error;
      this.lose(error);
    }
  }

  private lose(error: unknown) {
    if (this.lost) return;
    const reason = messageOf(error);
    this.lost = { fromTick: this.tick, toTick: this.tick, reason };
    this.gaps.push(this.lost);
  }

  private readCommand(kind: number, body: Uint8Array) {
    if (kind === commandKinds.sendTables) {
      readMessage(body, (field, reader) => {
        if (field === 1) this.serializers = readSerializers(new FieldReader(reader.block()).block());
      });
    } else if (kind === commandKinds.classInfo) this.readClasses(body);
    else if (kind === commandKinds.fullPacket) this.readFullPacket(body);
    else this.readPacket(body);
  }

  private readClasses(body: Uint8Array) {
    readMessage(body, (field, reader) => {
      if (field !== 1) return;
      let id = 0;
      let name = '';
      readMessage(reader.block(), (classField, info) => {
        if (classField === 1) id = info.varint();
        else if (classField === 2) name = info.text();
      });
      const cls = new EntityClass(id, name, this.serializers);
      this.entities.classes[id] = cls;
      this.entities.watchers[id] = this.handlers.classKnown?.(cls);
    });
  }

  /** Repeats the whole state, so reading can start or, after damage, go on here. */
  private readFullPacket(body: Uint8Array) {
    this.lost = undefined;
    readMessage(body, (field, reader) => {
      if (field === 1) this.tables.replaceAll(reader.block());
      else if (field === 2) this.readPacket(reader.block());
    });
  }

  private readPacket(body: Uint8Array) {
    readMessage(body, (field, reader) => {
      if (field === 3) this.readMessages(reader.block());
    });
  }

  private readMessages(data: Uint8Array) {
    const bits = this.packet.load(data);
    while (bits.end - bits.pos >= 8) {
      const type = bits.bitVarint();
      const size = bits.varint();
      if (readHere.has(type) || this.handlers.wantedMessages?.has(type)) {
        // Before there is memory for it: damage may ask for gigabytes.
        if (size * 8 > bits.end - bits.pos) throw new Error('data ends inside a message');
        if (size > this.message.length) this.message = new Uint8Array(size * 2);
        bits.copyTo(this.message, size * 8);
        this.readOne(type, this.message.subarray(0, size));
      } else bits.pos += size * 8;
    }
  }

  private readOne(type: number, message: Uint8Array) {
    switch (type) {
      case messageTypes.netTick:
        readMessage(message, (field, reader) => {
          if (field === 1) this.serverTick = reader.varint();
        });
        return;
      case messageTypes.serverInfo:
        return this.readServerInfo(message);
      case messageTypes.createStringTable:
        return this.tables.create(message);
      case messageTypes.updateStringTable:
        return this.tables.update(message);
      case messageTypes.packetEntities:
        return this.readEntities(message);
      case messageTypes.gameEventList:
        return this.events.learn(message);
      case messageTypes.gameEvent: {
        const event = this.events.read(message);
        if (event) this.handlers.event?.(event);
        return;
      }
      default:
        this.handlers.message?.(type, message);
    }
  }

  /** After a damaged packet every later one builds on a wrong state: wait for the next full packet. */
  private readEntities(message: Uint8Array) {
    if (this.lost) return;
    try {
      this.entities.readPacket(message);
    } catch (error) {
      this.lose(error);
    }
  }

  private readServerInfo(message: Uint8Array) {
    const info: ServerInfo = { mapName: '', tickIntervalS: 1 / 64 };
    readMessage(message, (field, reader) => {
      if (field === 11) this.entities.classBits = Math.floor(Math.log2(reader.varint())) + 1;
      else if (field === 13) info.tickIntervalS = reader.float();
      else if (field === 15) info.mapName = reader.text();
    });
    this.handlers.server?.(info);
  }
}

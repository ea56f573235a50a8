/*
 * Follows smoke grenades from the first update that shows smoke until their cloud ends, and copies
 * the journal that each one sends. `watch` passes entity updates to `follow`, which opens an entry
 * under the entity's index and feeds its `JournalCopy`. An expiry event marks the tick and stops
 * the copying; the entry closes when the entity is removed or `finish` runs. Closing completes the
 * object that is already listed in `smokes` and then hands it to `onEnded`.
 */
import type { SmokeTrace } from '../match-extract.ts';
import type { EntityWatcher } from '../recording/entities.ts';
import type { Entity, EntityClass } from '../recording/entity-class.ts';
import type { GameEvent } from '../recording/game-events.ts';
import type { RecordingReader } from '../recording/recording-reader.ts';
import { voxelSizeUnits } from '../../../src/shared/smoke/voxel-grid.ts';
import { vectorOf } from './fields.ts';
import type { Players } from './players.ts';

export const smokeEvents = ['smokegrenade_expired'];

/** A cloud still to be grown: its journal and one tick for each record in it. */
export type SmokeJournal = { origin: SmokeTrace['origin']; bytes: Uint8Array; ticks: number[] };

export type RecordedSmoke = { trace: Omit<SmokeTrace, 'frames'>; journal: SmokeJournal };

type Open = { smoke: RecordedSmoke; records: JournalCopy; expiredTick: number | undefined };

const recordHeaderBytes = 4;

/** Collects what smoke grenades tell about their clouds. */
export class Smokes {
  /**
   * In the order the clouds began. Until `onEnded` gets an entry, its end tick is provisional and
   * its journal bytes are empty.
   */
  readonly smokes: RecordedSmoke[] = [];
  /**
   * By entity index, which a later grenade can take over; `end` frees it so that the newcomer gets
   * an entry of its own.
   */
  private readonly open = new Map<number, Open>();
  private readonly reader: Pick<RecordingReader, 'tick'>;
  private readonly players: Players;
  private readonly onEnded: (smoke: RecordedSmoke) => void;

  constructor(reader: Pick<RecordingReader, 'tick'>, players: Players, onEnded: (smoke: RecordedSmoke) => void) {
    this.reader = reader;
    this.players = players;
    this.onEnded = onEnded;
  }

  watch(cls: EntityClass): EntityWatcher {
    const fields = {
      thrower: cls.keep('m_hThrower'),
      smoked: cls.keep('m_bDidSmokeEffect'),
      place: cls.keep('m_vSmokeDetonationPos', 3),
      journal: cls.keepList('m_VoxelFrameData'),
      journalSize: cls.keep('m_nVoxelFrameDataSize'),
    };
    const follow = (grenade: Entity) => {
      const { numbers, lists } = grenade;
      // The same test serves creation and updates, so a grenade that already smokes when it first
      // appears is opened at once.
      if (numbers[fields.smoked] === 0) return;
      const { records, expiredTick } = this.open.get(grenade.index) ?? this.begin(grenade, fields);
      if (expiredTick !== undefined) return;
      records.follow(lists[fields.journal]!, numbers[fields.journalSize]!, this.reader.tick);
    };
    // A grenade that went away without smoking has no entry, and `end` returns without telling
    // anyone.
    return { created: follow, updated: follow, removed: ({ index }) => this.end(index, this.reader.tick) };
  }

  /** The grenade stays for a while after its cloud has gone. */
  event({ values }: GameEvent, tick: number) {
    const open = this.open.get(Number(values.entityid));
    // The first expiry holds; a repeated event does not move it.
    if (open) open.expiredTick ??= tick;
  }

  finish(lastTick: number) {
    // A Map allows its entries to be deleted during iteration, so `end` may do so and the
    // remaining keys still get their turn.
    for (const index of this.open.keys()) this.end(index, lastTick);
  }

  private begin({ index, handle, numbers }: Entity, fields: { thrower: number; place: number }): Open {
    const { tick } = this.reader;
    const thrower = this.players.ofBody(numbers[fields.thrower]!);
    const origin = vectorOf(numbers, fields.place);
    const records = new JournalCopy();
    // `ticks` is the very array that `JournalCopy` appends to, so it grows by itself; the bytes
    // are filled in by `end`.
    const smoke: RecordedSmoke = {
      trace: {
        entityId: handle,
        entityIndex: index,
        startTick: tick,
        endTick: tick,
        team: thrower?.teamNum ?? null,
        throwerSteamId: thrower?.steamId ?? null,
        origin,
        voxelSize: voxelSizeUnits,
      },
      journal: { origin, bytes: new Uint8Array(), ticks: records.ticks },
    };
    const open: Open = { smoke, records, expiredTick: undefined };
    this.smokes.push(smoke);
    this.open.set(index, open);
    return open;
  }

  private end(index: number, tick: number) {
    const open = this.open.get(index);
    if (!open) return;
    this.open.delete(index);
    const { trace, journal } = open.smoke;
    // With an expiry at tick 5000 and the entity removed at 5100, the cloud ends at 5000.
    trace.endTick = open.expiredTick ?? tick;
    journal.bytes = open.records.bytes();
    // There is one tick for each whole record, so no ticks means no journal, and the trace goes
    // without those two fields.
    if (journal.ticks.length > 0) {
      trace.journal = Buffer.from(journal.bytes).toString('base64');
      trace.journalTicks = journal.ticks;
    }
    this.onEnded(open.smoke);
  }
}

/**
 * The grenade sends its journal as one list that grows by records. Should a build send only the newest
 * records instead, the part already copied changes, and everything in the list is new.
 */
class JournalCopy {
  readonly ticks: number[] = [];
  private readonly copied: number[] = [];
  /**
   * Where in `copied` the list now being sent begins; what lies before it came from earlier lists.
   */
  private listStart = 0;

  follow(list: readonly number[], size: number, tick: number) {
    const known = this.copied.length - this.listStart;
    if (size === known && this.continues(list, known)) return;
    // If 20 bytes are known and the list still starts with them, reading goes on at 20. If it is
    // shorter or differs, its start moves to the end of `copied` and it is read from 0, while the
    // older bytes stay.
    if (size < known || !this.continues(list, known)) this.listStart = this.copied.length;
    let at = this.copied.length - this.listStart;
    while (at + recordHeaderBytes <= size) {
      // The length of the data follows at bytes 2 and 3, low byte first: 44 and 1 mean 44 + 256 =
      // 300, so the record takes 304 bytes with its header. One that is not complete yet is left
      // for a later call.
      const end = at + recordHeaderBytes + (list[at + 2]! | (list[at + 3]! << 8));
      if (end > size) break;
      while (at < end) this.copied.push(list[at++]!);
      this.ticks.push(tick);
    }
  }

  bytes(): Uint8Array {
    return Uint8Array.from(this.copied);
  }

  private continues(list: readonly number[], known: number): boolean {
    // With nothing known the loop does not run, and whatever arrives counts as a continuation.
    for (let i = 0; i < known; i++) if (list[i] !== this.copied[this.listStart + i]) return false;
    return true;
  }
}

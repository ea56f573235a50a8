/*
 * Builds one record for each stretch in which an item has no owner. `watch` registers the fields
 * of a class and returns callbacks in which creation and update share one function, so an item
 * already without an owner when it appears is recorded too. An open record sits in two collections
 * at once, the output list and a map by entity index, so closing it through the map also changes
 * what is listed. Call `finish` after the last tick and before reading `items`, or records still
 * open keep an end equal to their drop.
 */
import type { DroppedItem } from '../../../src/shared/records/artifact.ts';
import type { Vector } from '../../../src/shared/records/basics.ts';
import type { MatchExtract } from '../match-extract.ts';
import type { EntityWatcher } from '../recording/entities.ts';
import type { Entity, EntityClass } from '../recording/entity-class.ts';
import type { RecordingReader } from '../recording/recording-reader.ts';
import { noHandle, PositionFields } from './fields.ts';
import type { Players } from './players.ts';

type Item = MatchExtract['droppedItems'][number];

/** Items that lie on the ground, from the drop until someone takes them. */
export class GroundItems {
  private readonly all: Item[] = [];
  private readonly lying = new Map<number, Item>();
  private readonly reader: Pick<RecordingReader, 'tick'>;
  private readonly players: Players;

  constructor(reader: Pick<RecordingReader, 'tick'>, players: Players) {
    this.reader = reader;
    this.players = players;
  }

  get items(): Item[] {
    // Entries without a positive definition index are followed like the others and left out only
    // here, on reading.
    return this.all.filter(({ itemDefIndex }) => itemDefIndex > 0);
  }

  watch(cls: EntityClass): EntityWatcher {
    const position = new PositionFields(cls);
    const fields = {
      owner: cls.keep('m_hOwnerEntity'),
      previousOwner: cls.keep('m_hPrevOwner'),
      itemDefIndex: cls.keep('m_AttributeManager.m_Item.m_iItemDefinitionIndex'),
      ownerIdLow: cls.keep('m_OriginalOwnerXuidLow'),
      ownerIdHigh: cls.keep('m_OriginalOwnerXuidHigh'),
      originalTeam: cls.keep('m_iOriginalTeamNumber'),
      clip: cls.keep('m_iClip1'),
      reserve: cls.keepList('m_pReserveAmmo'),
      wasActive: cls.keep('m_bWasActiveWeaponWhenDropped'),
    };

    // The end values set here are provisional: until `end` overwrites them, the record says it
    // ended in the tick it began.
    const describe = ({ index, handle, numbers, lists }: Entity): Item => {
      const { tick } = this.reader;
      // The id comes in two halves of 32 bits. BigInt keeps it exact, since a Number would round
      // ids above 2^53: high 1 and low 5 give 4294967301.
      const originalOwner = BigInt(numbers[fields.ownerIdHigh]!) * 2n ** 32n + BigInt(numbers[fields.ownerIdLow]!);
      const originalTeam = numbers[fields.originalTeam]!;
      const clip = numbers[fields.clip]!;
      return {
        entityId: handle,
        entityIndex: index,
        className: cls.name,
        itemDefIndex: numbers[fields.itemDefIndex]!,
        dropTick: tick,
        endTick: tick,
        endReason: 'demo_end',
        dropperSteamId: this.players.ofBody(numbers[fields.previousOwner]!)?.steamId ?? null,
        originalOwnerSteamId: originalOwner === 0n ? null : String(originalOwner),
        pickedUpBySteamId: null,
        originalTeam: originalTeam === 0 ? null : originalTeam,
        // Items without a magazine have −1 rounds in it.
        clipAmmo: clip < 0 ? null : clip,
        reserveAmmo: clip < 0 ? null : (lists[fields.reserve]![0] ?? null),
        wasActiveWeapon: numbers[fields.wasActive] !== 0,
        samples: [],
      };
    };

    const follow = (entity: Entity) => {
      const { tick } = this.reader;
      const owner = entity.numbers[fields.owner]!;
      const item = this.lying.get(entity.index);
      if (owner !== noHandle) {
        // An item that is carried from its creation has no record, so nothing ends here. After a
        // pickup the index is free again, and the next drop opens a new record.
        if (item) this.end(entity.index, tick, 'picked_up', this.players.ofBody(owner)?.steamId ?? null);
        return;
      }
      const lying = item ?? describe(entity);
      if (!item) {
        this.all.push(lying);
        this.lying.set(entity.index, lying);
      }
      addSample(lying.samples, tick, position.at(entity));
    };
    return { created: follow, updated: follow, removed: ({ index }) => this.end(index, this.reader.tick, 'removed') };
  }

  finish(lastTick: number) {
    // A Map allows the current key to be deleted while its keys are walked, so `end` may remove
    // entries here.
    for (const index of this.lying.keys()) this.end(index, lastTick, 'demo_end');
  }

  private end(index: number, tick: number, reason: DroppedItem['endReason'], pickedUpBy: string | null = null) {
    const item = this.lying.get(index);
    if (!item) return;
    // Once the index is gone, a second end does nothing: an item that was picked up keeps that
    // reason when its entity is removed later.
    this.lying.delete(index);
    item.endTick = tick;
    item.endReason = reason;
    item.pickedUpBySteamId = pickedUpBy;
  }
}

type Sample = { tick: number; position: Vector };

const isSame = (a: Vector, b: Vector) => a.x === b.x && a.y === b.y && a.z === b.z;

/** Readers draw a line between two samples: a rest needs one at its end too. */
function addSample(samples: Sample[], tick: number, position: Vector) {
  const last = samples.at(-1);
  if (last && isSame(last.position, position)) return;
  // With a sample at tick 10 and the next movement at tick 50, this adds tick 49 at the old place
  // before tick 50 at the new one. Without it the item would seem to glide for 40 ticks.
  if (last && last.tick < tick - 1) samples.push({ tick: tick - 1, position: last.position });
  // A second change within one tick replaces the position, so no tick appears twice.
  if (last?.tick === tick) last.position = position;
  else samples.push({ tick, position });
}

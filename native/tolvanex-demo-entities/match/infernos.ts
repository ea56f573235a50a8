/*
 * Turns the updates of fire entities into one record per fire, with a patch for each time a flame
 * slot burns. Creation opens a record and at once reads its flames, updates compare the burning
 * flags with the patches still open, and removal or `finish` closes what is left. The open patches
 * are the same objects as those in the record, so setting their end is enough to change the
 * output.
 */
import type { FirePatch } from '../../../src/shared/records/artifact.ts';
import type { Inferno } from '../match-extract.ts';
import type { EntityWatcher } from '../recording/entities.ts';
import type { Entity, EntityClass } from '../recording/entity-class.ts';
import type { RecordingReader } from '../recording/recording-reader.ts';
import { PositionFields, vectorOf } from './fields.ts';
import type { Players } from './players.ts';

type Fields = { owner: number; type: number; burning: number; places: number; parents: number };
/**
 * `burning` is indexed by flame slot and holds the patch that burns there now, or undefined when
 * the slot is out.
 */
type Open = { inferno: Inferno; burning: (FirePatch | undefined)[] };

const incendiaryType = 1;

/** Follows each fire flame by flame. */
export class Infernos {
  readonly infernos: Inferno[] = [];
  private readonly open = new Map<number, Open>();
  private readonly reader: Pick<RecordingReader, 'tick'>;
  private readonly players: Players;

  constructor(reader: Pick<RecordingReader, 'tick'>, players: Players) {
    this.reader = reader;
    this.players = players;
  }

  watch(cls: EntityClass): EntityWatcher {
    const position = new PositionFields(cls);
    const fields: Fields = {
      owner: cls.keep('m_hOwnerEntity'),
      type: cls.keep('m_nInfernoType'),
      burning: cls.keepList('m_bFireIsBurning'),
      places: cls.keepList('m_firePositions'),
      parents: cls.keepList('m_fireParentPositions'),
    };
    return {
      // `begin` runs first, as an argument, so flames that burn at creation get patches that start
      // in the same tick as the fire.
      created: (fire) => this.follow(fire, this.begin(fire, fields, position), fields),
      updated: (fire) => {
        const open = this.open.get(fire.index);
        // An update for a fire that has no open record is passed over.
        if (open) this.follow(fire, open, fields);
      },
      removed: ({ index }) => this.end(index, this.reader.tick),
    };
  }

  finish(lastTick: number) {
    for (const index of this.open.keys()) this.end(index, lastTick);
  }

  private begin(fire: Entity, fields: Fields, position: PositionFields): Open {
    const { tick } = this.reader;
    // The thrower is looked up once, at creation. Team and Steam id stay null if the handle leads
    // to no player then.
    const owner = this.players.ofBody(fire.numbers[fields.owner]!);
    const place = position.at(fire);
    const inferno: Inferno = {
      entityId: fire.handle,
      entityIndex: fire.index,
      startTick: tick,
      endTick: tick,
      team: owner?.teamNum ?? null,
      throwerSteamId: owner?.steamId ?? null,
      isIncendiary: fire.numbers[fields.type] === incendiaryType,
      startPosition: place,
      endPosition: place,
      patches: [],
    };
    const open: Open = { inferno, burning: [] };
    this.infernos.push(inferno);
    this.open.set(fire.index, open);
    return open;
  }

  private follow({ lists }: Entity, { inferno, burning }: Open, fields: Fields) {
    const { tick } = this.reader;
    const isBurning = lists[fields.burning]!;
    for (let slot = 0; slot < isBurning.length; slot++) {
      const patch = burning[slot];
      if (isBurning[slot] !== 0) {
        // A burning slot with an open patch needs no change. One that went out and burns again has
        // none, so it gets a second patch with its own start.
        if (patch) continue;
        // The positions lie in flat lists, three numbers to a slot: slot 4 reads from number 12
        // on.
        const started: FirePatch = {
          slot,
          position: vectorOf(lists[fields.places]!, slot * 3),
          parentPosition: vectorOf(lists[fields.parents]!, slot * 3),
          startTick: tick,
          endTick: tick,
        };
        burning[slot] = started;
        inferno.patches.push(started);
      } else if (patch) {
        patch.endTick = tick;
        burning[slot] = undefined;
      }
    }
  }

  /** The game keeps a fire for a while after its last flame: it ends with that flame. */
  private end(index: number, tick: number) {
    const open = this.open.get(index);
    if (!open) return;
    this.open.delete(index);
    // Flames that still burn at this point end now. This must come before the ends are collected
    // below.
    for (const patch of open.burning) if (patch) patch.endTick = tick;
    const { inferno } = open;
    const ends = inferno.patches.map(({ endTick }) => endTick);
    // With patches that ended at ticks 500 and 620 and the entity removed at 700, the fire ends at
    // 620. A fire that never had a flame takes the given tick, as `Math.max` of nothing would be
    // -Infinity.
    inferno.endTick = ends.length > 0 ? Math.max(...ends) : tick;
  }
}

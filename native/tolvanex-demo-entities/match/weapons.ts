/*
 * Numbers weapon names and combinations of carried weapons in the order they first turn up.
 * `Weapons` finds entities by handle, reads them at the field places that `watch` stored, and
 * looks each name or combination up before adding it. `Bag` stands in front of it for one player
 * and repeats its last answer while the handles stay the same. A class must be watched before its
 * entities count as weapons; anything else is treated as no weapon.
 */
import type { EntityWatcher } from '../recording/entities.ts';
import type { Entity, EntityClass } from '../recording/entity-class.ts';
import type { RecordingReader } from '../recording/recording-reader.ts';
import { noHandle } from './fields.ts';
import { flashbangItem, itemName } from './item-names.ts';

type WeaponFields = { itemDefIndex: number; zoomLevel: number };

const none = -1;

/** Names the weapons in people's hands and bags; rows then carry their numbers. */
export class Weapons {
  /**
   * Only appended to, here and in `loadouts`, so a number once given out keeps its meaning.
   */
  readonly names: string[] = [];
  readonly loadouts: number[][] = [];
  private readonly indexByName = new Map<string, number>();
  private readonly loadoutByKey = new Map<string, number>();
  /**
   * By class id. It also decides what is a weapon: `at` turns away an entity whose class has no
   * entry.
   */
  private readonly fieldsByClass: (WeaponFields | undefined)[] = [];
  private readonly reader: Pick<RecordingReader, 'entities'>;

  constructor(reader: Pick<RecordingReader, 'entities'>) {
    this.reader = reader;
  }

  /** Every class that can be an active weapon. */
  watch(cls: EntityClass): EntityWatcher {
    this.fieldsByClass[cls.id] = {
      itemDefIndex: cls.keep('m_AttributeManager.m_Item.m_iItemDefinitionIndex'),
      zoomLevel: cls.keep('m_zoomLevel'),
    };
    // Only the field places are needed; values are read when somebody asks, so there is nothing to
    // be told about.
    return {};
  }

  at(handle: number): Entity | undefined {
    const entity = handle === noHandle ? undefined : this.reader.entities.at(handle);
    return entity && this.fieldsByClass[entity.cls.id] ? entity : undefined;
  }

  itemOf(weapon: Entity): number {
    return weapon.numbers[this.fieldsByClass[weapon.cls.id]!.itemDefIndex]!;
  }

  zoomOf(handle: number): number {
    const weapon = this.at(handle);
    return weapon ? weapon.numbers[this.fieldsByClass[weapon.cls.id]!.zoomLevel]! : 0;
  }

  indexOf(weapon: Entity | undefined): number {
    return weapon ? this.indexOfItem(this.itemOf(weapon), weapon.cls.name) : none;
  }

  indexOfItem(itemDefIndex: number, className = ''): number {
    // The name is the key, so different items that share a name also share a number.
    const name = itemName(itemDefIndex, className);
    let index = this.indexByName.get(name);
    if (index === undefined) {
      index = this.names.push(name) - 1;
      this.indexByName.set(name, index);
    }
    return index;
  }

  /** A second flashbang is no weapon of its own: the first one counts for both. */
  loadoutOf(weapons: readonly Entity[], flashbangs: number): number {
    const indexes: number[] = [];
    for (const weapon of weapons) {
      indexes.push(this.indexOf(weapon));
      // With exactly two flashbangs, weapons 3 and 7, of which 7 is the flashbang, become 3, 7, 7.
      if (flashbangs === 2 && this.itemOf(weapon) === flashbangItem) indexes.push(indexes.at(-1)!);
    }
    if (indexes.length === 0) return none;
    // Order counts: 3, 7 and 7, 3 are two different loadouts.
    const key = indexes.join();
    let loadout = this.loadoutByKey.get(key);
    if (loadout === undefined) {
      loadout = this.loadouts.push(indexes) - 1;
      this.loadoutByKey.set(key, loadout);
    }
    return loadout;
  }
}

/** What one player carries. It seldom changes, so the last answer mostly still holds. */
export class Bag {
  private readonly weapons: Weapons;
  private held = { handle: noHandle, index: none };
  private carried: { handles: readonly number[]; flashbangs: number; loadout: number } = {
    handles: [],
    flashbangs: 0,
    loadout: none,
  };

  constructor(weapons: Weapons) {
    this.weapons = weapons;
  }

  weaponIndex(handle: number): number {
    if (handle === this.held.handle) return this.held.index;
    const weapon = this.weapons.at(handle);
    const index = this.weapons.indexOf(weapon);
    // A miss is not kept, so the same handle is looked up again and gets its number once the
    // entity is there.
    if (weapon) this.held = { handle, index };
    return index;
  }

  loadout(handles: readonly number[], flashbangs: number): number {
    const { carried } = this;
    // The count is compared too, because a second flashbang changes the loadout but not the
    // handles.
    if (flashbangs === carried.flashbangs && isSameList(handles, carried.handles)) return carried.loadout;
    // Handles without a weapon are passed over, so the answer may be partial; then it is not kept.
    // A kept list is a copy, as a caller refilling its own array would otherwise change it as
    // well.
    const weapons = handles.map((handle) => this.weapons.at(handle)).filter((weapon) => weapon !== undefined);
    const loadout = this.weapons.loadoutOf(weapons, flashbangs);
    // A weapon can be named before it exists.
    if (weapons.length === handles.length) this.carried = { handles: [...handles], flashbangs, loadout };
    return loadout;
  }
}

function isSameList(a: readonly number[], b: readonly number[]): boolean {
  if (a.length !== b.length) return false;
  for (let i = 0; i < a.length; i++) if (a[i] !== b[i]) return false;
  return true;
}

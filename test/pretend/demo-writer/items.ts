/*
 * Maps the short names of items to entity class, item definition index, ammunition and price. The
 * match looks items up here to spawn them, charge for them and rank them. ItemName comes from the
 * table's keys, so a new row is a legal name at once.
 */
import type { ClassName } from './game-classes.ts';

type Item = { cls: ClassName; itemDefIndex: number; clip: number; reserve: number; price: number };

/**
 * An item without ammunition arguments gets clip -1, which keeps it from sending bullets and from
 * counting as a gun that the dead drop.
 */
const item = (cls: ClassName, itemDefIndex: number, price: number, clip = -1, reserve = 1): Item => ({
  cls,
  itemDefIndex,
  clip,
  reserve,
  price,
});

/** Items by the name that events give them. */
export const items = {
  knife: item('CKnife', 42, 0),
  knife_t: item('CKnife', 59, 0),
  glock: item('CWeaponGlock', 4, 200, 20, 120),
  hkp2000: item('CWeaponHKP2000', 32, 200, 13, 52),
  deagle: item('CDEagle', 1, 700, 7, 35),
  ak47: item('CAK47', 7, 2700, 30, 90),
  m4a1: item('CWeaponM4A1', 16, 2900, 30, 90),
  awp: item('CWeaponAWP', 9, 4750, 5, 30),
  mp9: item('CWeaponMP9', 34, 1250, 30, 120),
  taser: item('CWeaponTaser', 31, 200, 1, 0),
  c4: item('CC4', 49, 0),
  flashbang: item('CFlashbang', 43, 200),
  hegrenade: item('CHEGrenade', 44, 300),
  smokegrenade: item('CSmokeGrenade', 45, 300),
  molotov: item('CMolotovGrenade', 46, 400),
  incgrenade: item('CIncendiaryGrenade', 48, 500),
  decoy: item('CDecoyGrenade', 47, 50),
} satisfies Record<string, Item>;

export type ItemName = keyof typeof items;

export const armorPrice = 650;
export const helmetPrice = 350;
export const kitPrice = 400;

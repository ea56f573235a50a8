/** How a weapon behaves in a pretend fight, by the name that the game's events give it. */
type Arm = {
  damage: number;
  /** Share of the damage that passes armour. */
  throughArmor: number;
  /** Share of the damage left after 500 units. */
  reach: number;
  ticksBetweenShots: number;
  /** Running speed with it in hand, units per second. */
  speed: number;
  price: number;
  /** Money for a kill. */
  reward: number;
  /** Degrees, standing still. */
  spread: number;
  /** Shots of a burst. */
  burst: number;
};

const arm = (
  [price, reward, speed]: [number, number, number],
  [damage, throughArmor, reach]: [number, number, number],
  [ticksBetweenShots, burst, spread]: [number, number, number],
): Arm => ({ damage, throughArmor, reach, ticksBetweenShots, speed, price, reward, spread, burst });

export const guns = {
  glock: arm([200, 300, 240], [30, 0.47, 0.85], [10, 3, 0.45]),
  hkp2000: arm([200, 300, 240], [35, 0.505, 0.91], [11, 3, 0.4]),
  deagle: arm([700, 300, 230], [53, 0.93, 0.85], [26, 1, 0.35]),
  mp9: arm([1250, 600, 240], [26, 0.6, 0.87], [5, 8, 0.6]),
  ak47: arm([2700, 300, 215], [36, 0.775, 0.98], [6, 5, 0.3]),
  m4a1: arm([2900, 300, 225], [33, 0.7, 0.97], [6, 5, 0.28]),
  awp: arm([4750, 100, 200], [115, 0.975, 0.99], [94, 1, 0.05]),
} satisfies Record<string, Arm>;

export type GunName = keyof typeof guns;
export type GrenadeName = 'flashbang' | 'hegrenade' | 'smokegrenade' | 'molotov' | 'incgrenade' | 'decoy';
export type KnifeName = 'knife' | 'knife_t';
export type ItemName = GunName | GrenadeName | KnifeName | 'c4';

export const grenadePrices: Record<GrenadeName, number> = {
  flashbang: 200,
  hegrenade: 300,
  smokegrenade: 300,
  molotov: 400,
  incgrenade: 500,
  decoy: 50,
};

export const armorPrice = 650;
export const helmetPrice = 350;
export const kitPrice = 400;
export const knifeReward = 1500;
const grenadeReward = 300;
const handsFree = 250;

export const isGun = (name: string): name is GunName => Object.hasOwn(guns, name);
export const isGrenade = (name: string): name is GrenadeName => Object.hasOwn(grenadePrices, name);
export const isPistol = (name: string) => isGun(name) && guns[name].price < 1000;

export const priceOf = (name: ItemName) => (isGun(name) ? guns[name].price : isGrenade(name) ? grenadePrices[name] : 0);
export const speedWith = (name: ItemName | undefined) => (name && isGun(name) ? guns[name].speed : handsFree);
export const rewardFor = (weapon: string) =>
  isGun(weapon) ? guns[weapon].reward : weapon.startsWith('knife') ? knifeReward : grenadeReward;

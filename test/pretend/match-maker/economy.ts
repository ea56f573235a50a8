/*
 * Sets what a round pays and spends the soldiers' money. `buyPhase` itself only schedules: each
 * soldier shops at a random moment within 5 seconds, and after 7, when all have had their turn,
 * those still without a primary may get a rifle from a richer mate. Weapons and grenades go
 * through `scene.give` with their price, while `wearArmor` takes the money itself.
 */
import { armorPrice, type GrenadeName, guns, type GunName, helmetPrice, kitPrice, priceOf } from './arms.ts';
import { tickrate } from './played-match.ts';
import type { Scene } from './scene.ts';
import type { Soldier } from './soldier.ts';

export const startMoney = 800;
const winMoney = 3250;
const objectiveMoney = 3500;
const lossMoney = [1400, 1900, 2400, 2900, 3400];

export const rewardOfWin = (byObjective: boolean) => (byObjective ? objectiveMoney : winMoney);
/**
 * Counts from 1, as 0 would read index -1. The first loss pays 1400, the third 2400, and from the
 * fifth on it stays at 3400.
 */
export const rewardOfLoss = (lossesInARow: number) => lossMoney[Math.min(lossesInARow, lossMoney.length) - 1]!;

/** Everyone buys at their own pace; the rich then drop a rifle for whoever has none. */
export function buyPhase(scene: Scene, isPistolRound: boolean) {
  for (const soldier of scene.soldiers) {
    scene.later(scene.between(0.8, 5) * tickrate, () => shop(scene, soldier, isPistolRound));
  }
  scene.later(7 * tickrate, () => {
    for (const poor of scene.soldiers) if (!poor.hasPrimary && !isPistolRound) askForRifle(scene, poor);
  });
}

function shop(scene: Scene, soldier: Soldier, isPistolRound: boolean) {
  const isTerrorist = soldier.side === 'T';
  const spend = (price: number) => price <= soldier.money;
  const buy = (name: GunName | GrenadeName) => {
    if (!soldier.item(name) && spend(priceOf(name))) scene.give(soldier, name, priceOf(name));
  };
  const rifle: GunName = isTerrorist ? 'ak47' : 'm4a1';
  const teamMoney = scene.soldiers
    .filter(({ side }) => side === soldier.side)
    .reduce((sum, { money }) => sum + money, 0);
  const full = guns[rifle].price + armorPrice + helmetPrice;
  // A team buys together or saves together.
  const saves = !isPistolRound && teamMoney / 5 < full - 700 && !soldier.hasPrimary;

  if (isPistolRound) {
    if (scene.random() < 0.6) wearArmor(scene, soldier, { helmet: false });
    else if (!isTerrorist) wearArmor(scene, soldier, { kit: true });
    buy('flashbang');
    buy('smokegrenade');
  } else if (saves) {
    if (soldier.money > 2400) buy('deagle');
  } else {
    if (!soldier.hasPrimary) {
      // Indexes such as 2 and 7 are the snipers, provided that armor and 300 more remain
      // affordable.
      const isSniper = soldier.index % 5 === 2 && soldier.money >= guns.awp.price + armorPrice + 300;
      if (isSniper) buy('awp');
      else if (soldier.money >= guns[rifle].price) buy(rifle);
      else buy('mp9');
    }
    wearArmor(scene, soldier, { helmet: true, kit: !isTerrorist });
    for (const name of ['smokegrenade', 'flashbang', isTerrorist ? 'molotov' : 'incgrenade', 'hegrenade'] as const)
      buy(name);
  }
  scene.hold(soldier, soldier.gun);
}

function wearArmor(scene: Scene, soldier: Soldier, { helmet = false, kit = false }) {
  const armor = soldier.armor < 100 ? armorPrice : 0;
  const addsHelmet = helmet && !soldier.helmet && soldier.money >= armor + helmetPrice;
  // The helmet goes first: the kit is added only if the money covers it on top of armor and
  // helmet.
  const addsKit = kit && !soldier.kit && soldier.money >= armor + (addsHelmet ? helmetPrice : 0) + kitPrice;
  const price = armor + (addsHelmet ? helmetPrice : 0) + (addsKit ? kitPrice : 0);
  // Helmet and kit were added only where they fit, so too little money here means that the armor
  // alone is too dear.
  if (!price || soldier.money < price) return;
  soldier.money -= price;
  soldier.armor = armor ? 100 : soldier.armor;
  soldier.helmet ||= addsHelmet;
  soldier.kit ||= addsKit;
  scene.tell({ kind: 'armor', player: soldier.index, helmet: soldier.helmet, kit: soldier.kit, price });
}

function askForRifle(scene: Scene, poor: Soldier) {
  const name: GunName = poor.side === 'T' ? 'ak47' : 'm4a1';
  // Asking for a primary also keeps the poor soldier from being found as the giver.
  const rich = scene.living(poor.side).find(({ money, hasPrimary }) => hasPrimary && money >= guns[name].price + 1000);
  if (!rich) return;
  const rifle = scene.give(rich, name, guns[name].price);
  rich.lookAt(poor.eyes, 1);
  scene.later(tickrate, () => {
    scene.drop(rich, rifle, rich.distanceTo(poor) * 0.9);
    // Counts on `drop` adding at the end of `lying`. The entry itself is kept, so that the later
    // check looks for this very rifle.
    const lying = scene.lying.at(-1)!;
    scene.later(1.5 * tickrate, () => {
      // After a short freeze time someone else may have come by.
      if (!poor.alive || !scene.lying.includes(lying)) return;
      scene.pickUp(poor, lying);
      scene.hold(poor, rifle);
    });
  });
}

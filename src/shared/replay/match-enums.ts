/** Stands in a numeric field that has no value. */
export const missingValue = -32768;

/** Maps names to values and values to names. */
function twoWay<const Members extends Record<string, number>>(members: Members) {
  // The pairs are turned round, so { Smoke: 1 } also gets the key 1 with the value 'Smoke'. Values
  // must be unique within a table, or the last name takes the number.
  const names = Object.entries(members).map(([name, value]) => [value, name]);
  return Object.freeze({ ...members, ...Object.fromEntries(names) }) as Readonly<
    Members & Record<number, keyof Members & string>
  >;
}

/**
 * GrenadeKind.Flash gives 2 and GrenadeKind[2] gives 'Flash'; a number outside the table gives
 * undefined.
 */
export const GrenadeKind = twoWay({ Unknown: 0, Smoke: 1, Flash: 2, Molotov: 3, He: 4, Decoy: 5 });

export const BombEventKind = twoWay({
  Unknown: 0,
  Planted: 1,
  Defused: 2,
  Exploded: 3,
  PlantBegin: 4,
  PlantAbort: 5,
  DefuseBegin: 6,
  DefuseAbort: 7,
  Dropped: 8,
  Pickup: 9,
});

export const BuyKind = twoWay({ Unknown: 0, Pistol: 1, Eco: 2, Half: 3, Full: 4 });

export const WeaponClass = twoWay({
  Other: 0,
  Rifle: 1,
  Awp: 2,
  Sniper: 3,
  Smg: 4,
  Pistol: 5,
  Shotgun: 6,
  Mg: 7,
  Utility: 8,
  Knife: 9,
});

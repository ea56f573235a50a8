import type { ShownPlayer } from '../detection/game-post.ts';

/** A gun that fired this long ago still counts as what killed. */
const shotMs = 1000;
/** From the throw until nobody can die of it any more. */
const deadlyMs: Record<string, number> = {
  weapon_hegrenade: 4000,
  weapon_molotov: 10_000,
  weapon_incgrenade: 10_000,
};

type Use = { name: string; atMs: number };

/** The game doesn't tell what killed, only what the player carries, and how full it is. */
export class KillWeapon {
  private clips = new Map<string, number | undefined>();
  private held: string | undefined;
  private shot: Use | undefined;
  private thrown: Use | undefined;

  see({ weapons, state }: ShownPlayer, atMs: number) {
    const carried = Object.values(weapons ?? {});
    const clips = new Map(carried.flatMap(({ name, ammo_clip }) => (name ? [[name, ammo_clip]] : [])));
    for (const [name, before] of this.clips) {
      const left = clips.get(name);
      if (left !== undefined && before !== undefined && left < before) this.shot = { name, atMs };
      // A dead player drops grenades instead of throwing them.
      if (!clips.has(name) && name in deadlyMs && state?.health) this.thrown = { name, atMs };
    }
    this.clips = clips;
    this.held = carried.find(({ state: use }) => use && use !== 'holstered')?.name ?? this.held;
  }

  /** What a kill at this moment was made with. */
  at(atMs: number): string {
    const { shot, thrown, held = 'unknown' } = this;
    if (shot && atMs - shot.atMs <= shotMs) return shot.name;
    if (thrown && atMs - thrown.atMs <= (deadlyMs[thrown.name] ?? 0)) return thrown.name;
    return held;
  }
}

import { z } from 'zod';

// A field of an unexpected kind counts as missing: one odd value must not cost a match.
const text = z.string().min(1).optional().catch(undefined);
const number = z.number().optional().catch(undefined);
/** Each one becomes an event. */
const count = z.int().max(500).optional().catch(undefined);
const seconds = z.coerce.number().optional().catch(undefined);
const side = z.enum(['CT', 'T']).optional().catch(undefined);
const block = <Shape extends z.ZodRawShape>(shape: Shape) => z.object(shape).optional().catch(undefined);

const team = block({ score: number, timeouts_remaining: number });
const weapon = z.object({ name: text, type: text, state: text, ammo_clip: number }).catch({});

/** What the app reads of the state that the game posts. */
const gamePost = z.object({
  provider: block({ steamid: text }),
  /** Missing in the menu and while a map loads. */
  map: block({
    mode: text,
    name: text,
    phase: text,
    /** Rounds finished so far. */
    round: number,
    team_ct: team,
    team_t: team,
    /** By round number, such as `ct_win_elimination`. */
    round_wins: z.record(z.string(), text).optional().catch(undefined),
  }),
  round: block({ phase: text, bomb: text, win_team: side }),
  /** Whoever the picture shows: after a death, a team mate. */
  player: block({
    steamid: text,
    name: text,
    /** `menu` also while the player has the menu open over a running match. */
    activity: text,
    team: side,
    state: block({
      health: number,
      money: number,
      round_kills: count,
      round_killhs: count,
      round_totaldmg: number,
      equip_value: number,
    }),
    match_stats: block({ assists: count, deaths: number }),
    weapons: z.record(z.string(), weapon).optional().catch(undefined),
  }),
  // The game tells these three only to who may see everything: an observer, or whoever watches a demo.
  allplayers: z
    .record(z.string(), z.object({ name: text, team: side, state: block({ health: number }) }).catch({}))
    .optional()
    .catch(undefined),
  bomb: block({ state: text, player: text }),
  phase_countdowns: block({ phase: text, phase_ends_in: seconds }),
});

export type GamePost = z.infer<typeof gamePost>;
export type ShownPlayer = NonNullable<GamePost['player']>;

/** Undefined for what is no post at all. */
export const readGamePost = (body: unknown): GamePost | undefined => gamePost.safeParse(body).data;

/** The player whose game this is, unless the picture shows somebody else. */
export const ownPlayer = ({ provider, player }: GamePost): ShownPlayer | undefined =>
  player?.steamid !== undefined && player.steamid === provider?.steamid ? player : undefined;

/** What the game posts: numbers that count are numbers, countdowns and places are text. */
export type Side = 'CT' | 'T';

type MapTeam = {
  score: number;
  consecutive_round_losses: number;
  timeouts_remaining: number;
  matches_won_this_series: number;
};

export type PlayerStats = { kills: number; assists: number; deaths: number; mvps: number; score: number };

export type PlayerState = {
  health: number;
  armor: number;
  helmet: boolean;
  flashed: number;
  smoked: number;
  burning: number;
  money: number;
  round_kills: number;
  round_killhs: number;
  round_totaldmg: number;
  equip_value: number;
};

export type Weapon = { name: string; paintkit: string; type: string; state: 'active' | 'holstered' };

export type SeenPlayer = {
  name: string;
  observer_slot: number;
  team: Side;
  state: PlayerState;
  match_stats: PlayerStats;
  weapons: Record<string, Weapon>;
};

export type GamePayload = {
  provider: { name: string; appid: 730; version: number; steamid: string; timestamp: number };
  map?: {
    mode: string;
    name: string;
    phase: 'warmup' | 'live' | 'intermission' | 'gameover';
    round: number;
    team_ct: MapTeam;
    team_t: MapTeam;
    num_matches_to_win_series: number;
    /** Round number to outcome, such as `ct_win_elimination`. */
    round_wins?: Record<string, string>;
  };
  round?: {
    phase: 'freezetime' | 'live' | 'over';
    bomb?: 'planted' | 'exploded' | 'defused';
    win_team?: Side;
  };
  /** The one whose eyes the picture shows: after a death, a team mate. */
  player: { steamid: string; name: string; activity: 'menu' | 'playing' | 'textinput' } & Partial<SeenPlayer>;
  /** These three reach only who may see everything: an observer, or a replay. */
  allplayers?: Record<string, SeenPlayer>;
  bomb?: {
    state: 'carried' | 'dropped' | 'planting' | 'planted' | 'defusing' | 'defused' | 'exploded';
    player?: string;
  };
  phase_countdowns?: { phase: string; phase_ends_in: string };
};

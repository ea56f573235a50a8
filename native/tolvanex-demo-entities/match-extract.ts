import type {
  ArtifactBlind,
  ArtifactHurt,
  ArtifactKill,
  BombEvent,
  Breakable,
  Door,
  DroppedItem,
  FirePatch,
  GrenadeFlight,
  Prop,
  ShotTable,
  UtilityEffect,
} from '../../src/shared/records/artifact.ts';
import type { TickSpan, Vector } from '../../src/shared/records/basics.ts';

/** Rounds are built from the marks below by whoever makes the artifact; until then nothing belongs to one. */
type Unplaced<T> = Omit<T, 'round'>;

export type ExtractedPlayer = {
  steamId: string;
  name: string;
  isBot: boolean;
  /** The last team the player was on: 2 T, 3 CT. */
  teamNum: number;
  /** Every change of team, the first one included. */
  teams: { tick: number; teamNum: number }[];
  /** Other players who played this one, as a human does with a bot. */
  controlledBy: ({ steamId: string } & TickSpan)[];
};

export type RoundMark = {
  tick: number;
  /** Seconds on the game's clock. */
  gameTime: number;
  /** Rounds finished so far in this match; a restart sets it back to 0. */
  totalRoundsPlayed: number;
  warmup: boolean;
  freeze: boolean;
};

/** `winner` is 2 for T, 3 for CT, anything else for nobody. */
export type RoundEnd = RoundMark & { winner: number; reason: string | null };

/**
 * Rows sorted by tick, then player, already rounded as the artifact keeps them: positions to 0.1, angles to
 * 0.01. Nobody who is dead has punch angles, a zoom or a crouch.
 */
export type PlayerRowBlock = Record<
  | 'tick'
  /** Index into `players`. */
  | 'roster'
  | 'x'
  | 'y'
  | 'z'
  | 'yaw'
  | 'pitch'
  /** Percent. */
  | 'duck'
  | 'alive'
  | 'health'
  | 'isScoped'
  /** 1 or 2. */
  | 'zoomLvl'
  /** Index into `weapons`, −1 for none. */
  | 'weapon'
  | 'punchPitch'
  | 'punchYaw'
  | 'viewPunchPitch'
  | 'viewPunchYaw'
  | 'flinchPitch'
  | 'flinchYaw'
  | 'armor'
  | 'money'
  | 'defuser'
  | 'helmet'
  /** Index into `loadouts`, −1 for none. */
  | 'loadout'
  | 'score'
  | 'mvps'
  | 'equipValue',
  number[]
>;

type Trace = TickSpan & {
  /** Unique in the match; the index is used again once the entity is gone. */
  entityId: number;
  entityIndex: number;
  /** The thrower's team at the throw. */
  team: number | null;
  throwerSteamId: string | null;
};

export type FireProjectile = Trace & { isIncendiary: boolean; startPosition: Vector; endPosition: Vector };

export type Inferno = FireProjectile & { patches: FirePatch[] };

export type SmokeTrace = Trace & {
  origin: Vector;
  voxelSize: number;
  /**
   * The voxels that the cloud fills, each packed as x × 1024 + y × 32 + z. Without a journal its shape is not
   * known, and one frame without voxels stands here.
   */
  frames: { tick: number; added: number[]; removed: number[] }[];
  /** Base64, with one tick for each of its records. */
  journal?: string;
  journalTicks?: number[];
};

/** All that can be learned only from the recording itself. */
export type MatchExtract = {
  format: 1;
  mapName: string;
  tickrate: number;
  lastTick: number;
  /** Stretches in which damage hid the world; events in them are kept. */
  gaps: { fromTick: number; toTick: number; reason: string }[];
  players: ExtractedPlayer[];
  weapons: string[];
  loadouts: number[][];
  roundStarts: RoundMark[];
  freezeEnds: RoundMark[];
  roundEnds: RoundEnd[];
  ticks: PlayerRowBlock;
  fightTicks: PlayerRowBlock;
  /** Only when a recorded player was named and found. */
  povTicks?: PlayerRowBlock;
  shots: Required<ShotTable>;
  kills: (Unplaced<ArtifactKill> & { victimHadDefuser: boolean })[];
  hurts: Unplaced<ArtifactHurt>[];
  blinds: Unplaced<ArtifactBlind>[];
  bomb: Unplaced<BombEvent>[];
  breakables: Unplaced<Breakable>[];
  defuserPickups: { tick: number; playerSteamId: string; position: Vector }[];
  /** `throwerVelocity`: units per second at the throw. */
  grenades: (Unplaced<GrenadeFlight> & { throwerVelocity: Vector | null })[];
  /** Flashes, HE grenades and decoys; smokes and fires have their own lists. */
  effects: Unplaced<UtilityEffect>[];
  smokes: SmokeTrace[];
  fireProjectiles: FireProjectile[];
  infernos: Inferno[];
  droppedItems: Unplaced<DroppedItem>[];
  doors: Door[];
  props: Prop[];
};

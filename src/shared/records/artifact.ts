import type { Side, TickSpan, Vector } from './basics.ts';

/**
 * One column of a table, read by index. Plain arrays in the file (typed ones would not survive
 * JSON); loaded tables may hold typed arrays.
 */
export type Column = ArrayLike<number> & Iterable<number>;

export type ArtifactPlayer = {
  steamId: string;
  name: string;
  /** 2 = T, 3 = CT; anything else is on neither side. */
  teamNum: number;
  isBot?: boolean;
  startingSide?: Side;
  knifeSide?: Side;
  /** Spans in which another player controlled this one. */
  controlledBy?: ({ steamId: string } & TickSpan)[];
};

export type ArtifactRound = {
  /** From 1; 0 is the knife round. */
  round: number;
  knife?: boolean;
  startTick: number;
  freezeEndTick: number;
  /** The tick before the next round. */
  endTick: number;
  /** Tick of the round-end event; `endTick` when missing. */
  endEventTick?: number;
  winner?: Side;
  /** Such as `bomb_exploded`. */
  endReason?: string;
  /** Seconds of game time. */
  startGameTime?: number;
  freezeEndGameTime?: number;
};

/** One row per tick and player, sorted by tick, then `playerIdx`. */
export type TickTable = {
  tick: Column;
  /** Index into `players`. */
  playerIdx: Column;
  /** World units, to 0.1. */
  x: Column;
  y: Column;
  z: Column;
  /** Degrees, to 0.01, like all angles below. */
  yaw: Column;
  pitch?: Column;
  health: Column;
  /** 0 or 1. */
  alive: Column;

  // These five come together.
  armor?: Column;
  money?: Column;
  /** Index into `weapons`, -1 for none. */
  weaponIdx?: Column;
  defuser?: Column;
  helmet?: Column;

  /** Index into `loadouts`, -1 for none. */
  loadoutIdx?: Column;
  /** 0 none, 1 first zoom, 2 second zoom. */
  scoped?: Column;
  /** 0 to 100 percent. */
  duck?: Column;

  // These three come together.
  score?: Column;
  mvps?: Column;
  equipValue?: Column;

  // Each pair comes together.
  punchPitch?: Column;
  punchYaw?: Column;
  viewPunchPitch?: Column;
  viewPunchYaw?: Column;
  flinchPitch?: Column;
  flinchYaw?: Column;
};

/** One row per shot, rising by tick. */
export type ShotTable = {
  tick: Column;
  playerIdx: Column;
  x: Column;
  y: Column;
  z: Column;
  yaw: Column;
  weaponIdx: Column;
  pitch?: Column;
  punchPitch?: Column;
  punchYaw?: Column;
  /** Negative when the game gave none. */
  inaccuracy?: Column;
  spread?: Column;
  /** 0 for the first shot of a spray. */
  recoilIndex?: Column;
  subtick?: Column;
};

export type PovColumnName = Exclude<keyof TickTable, 'tick' | 'playerIdx'>;

/** The recorded player's own view at every tick. */
export type PovTicks = { playerIdx: number; tick: Column } & Partial<Record<PovColumnName, Column>>;

/** `PovTicks` as stored: whole-number deltas of the scaled values, over runs of ticks. */
export type EncodedPovTicks = {
  format: 1;
  playerIdx: number;
  /** Flat pairs: start tick, count. */
  runs: number[];
} & Partial<Record<PovColumnName, number[]>>;

/** The file in which team members share one player's `povTicks`. */
export type PovTicksDocument = {
  format: 1;
  povSteamId: string;
  /** What `weaponIdx` indexes here; an artifact has its own list. */
  weapons: string[];
  povTicks: EncodedPovTicks;
};

export type ArtifactKill = {
  round: number;
  tick: number;
  /** Null for the world. */
  attackerSteamId: string | null;
  attackerName?: string | null;
  /** Who played the attacker, when that was someone else. */
  attackerControllerSteamId?: string | null;
  victimSteamId: string;
  victimName?: string;
  victimControllerSteamId?: string | null;
  assisterSteamId?: string | null;
  assisterName?: string | null;
  /** From version 7. */
  assistedFlash?: boolean;
  /** May carry a `weapon_` prefix. */
  weapon: string;
  headshot: boolean;
  noscope?: boolean;
  throughSmoke?: boolean;
  /** Through a wall. */
  penetrated?: boolean;
  attackerBlind?: boolean;
  attackerPos?: Vector;
  victimPos?: Vector;
};

export type ArtifactHurt = {
  round: number;
  tick: number;
  attackerSteamId: string | null;
  victimSteamId: string;
  weapon: string;
  dmgHealth: number;
  dmgArmor: number;
  healthAfter: number;
  hitgroup: number;
};

export type ArtifactBlind = {
  round: number;
  tick: number;
  attackerSteamId: string | null;
  victimSteamId: string;
  /** Seconds. */
  duration: number;
};

type Thrown = {
  round: number;
  throwerSteamId: string | null;
  throwerSide?: Side | null;
  /** Only for fires. */
  fireType?: 'incendiary' | 'molotov' | null;
};

/** A grenade's flight; the columns have one entry per sampled tick. */
export type GrenadeFlight = Thrown & {
  kind: 'smoke' | 'flash' | 'he' | 'molotov' | 'decoy';
  entityId: number;
  ticks: Column;
  x: Column;
  y: Column;
  z: Column;
  /** Units per second, without the thrower's own motion where that is known. */
  launchSpeed?: number;
};

export type FirePatch = TickSpan & { slot: number; position: Vector; parentPosition?: Vector };

export type SmokeVoxels = {
  entityId: number;
  entityIndex: number;
  origin: Vector;
  voxelSize: number;
  /** Voxels that come and go, each packed as x × 1024 + y × 32 + z. */
  frames: { tick: number; added: number[]; removed: number[] }[];
  /** The game's own record of the cloud: base64, with one tick per entry. */
  journal?: { data: string; ticks: number[] };
};

/** What a grenade did where it came down. */
export type UtilityEffect = Thrown &
  TickSpan & {
    kind: 'smoke' | 'flash' | 'he' | 'molotov' | 'inferno' | 'decoy';
    entityId?: number;
    x: number;
    y: number;
    z: number;
    patches?: FirePatch[];
    smokeVoxels?: SmokeVoxels;
  };

export type BombEvent = {
  kind:
    | 'pickup'
    | 'dropped'
    | 'plant_begin'
    | 'plant_abort'
    | 'planted'
    | 'defuse_begin'
    | 'defuse_abort'
    | 'defused'
    | 'exploded';
  round: number;
  tick: number;
  playerSteamId: string | null;
  /** On `defuse_begin`. */
  haskit?: boolean;
  /** On `dropped`: `entityId` of its entry in `droppedItems`. */
  droppedItemId?: number;
  x?: number;
  y?: number;
  z?: number;
};

/** On the ground from `dropTick` up to `endTick`, which counts only when the demo ended there. */
export type DroppedItem = {
  entityId: number;
  entityIndex: number;
  className: string;
  itemDefIndex: number;
  round: number;
  dropTick: number;
  endTick: number;
  endReason: 'picked_up' | 'removed' | 'demo_end';
  dropperSteamId: string | null;
  originalOwnerSteamId: string | null;
  pickedUpBySteamId: string | null;
  originalTeam: number | null;
  clipAmmo: number | null;
  reserveAmmo: number | null;
  wasActiveWeapon: boolean;
  samples: { tick: number; position: Vector }[];
};

export type Door = {
  key: string;
  closedPosition: Vector;
  closedAngles: Vector;
  /** Corners of its box, in the door's own frame. */
  mins: Vector;
  maxs: Vector;
  samples: {
    tick: number;
    /** 0 to 3, as the game counts them. */
    state: number;
    locked: boolean;
    position: Vector;
    angles: Vector;
  }[];
  removedTicks?: number[];
};

export type Prop = {
  key: string;
  className: string;
  position: Vector;
  createdTicks: number[];
  removedTicks: number[];
};

/** Something breakable that broke. */
export type Breakable = {
  tick: number;
  round: number;
  otherId: number;
  otherType: string;
  attackerSteamId: string | null;
  attackerName: string | null;
  weapon: string;
  /** Where the attacker stood and looked; null when nobody broke it by hand. */
  position: Vector | null;
  /** Degrees, to 0.1. */
  yaw: number | null;
  pitch: number | null;
};

type Collections = {
  /** Every tick near shots and hits. */
  fightTicks?: TickTable;
  shots?: ShotTable;
  /** What every `weaponIdx` indexes. */
  weapons?: string[];
  /** Lists of indexes into `weapons`. */
  loadouts?: number[][];
  kills?: ArtifactKill[];
  hurts?: ArtifactHurt[];
  blinds?: ArtifactBlind[];
  grenades?: GrenadeFlight[];
  utility?: UtilityEffect[];
  bomb?: BombEvent[];
  droppedItems?: DroppedItem[];
  doors?: Door[];
  props?: Prop[];
  breakables?: Breakable[];
};

/**
 * One match's demo as data, the file `<name>.demo.json.gz`. Older files lack collections: a
 * missing one was not recorded, which is not the same as an empty one.
 */
export type Artifact = Collections & {
  version: number;
  mapName: string;
  /** Read it through `tickrateOf`. */
  tickrate?: number;
  players: ArtifactPlayer[];
  rounds: ArtifactRound[];
  ticks: TickTable;
  povTicks?: EncodedPovTicks;
  /** The `povTicks` came from a shared document, and were checked. */
  povTicksChecked?: boolean;
  /** Identity of the artifact as it was before that. */
  povTicksBase?: string;
};

/** One round of an artifact, as boards and measures receive it. */
export type ArtifactRoundSlice = Collections & {
  artifactVersion: number;
  mapName: string;
  tickrate?: number;
  players: ArtifactPlayer[];
  round: ArtifactRound;
  ticks: TickTable;
  povTicks?: PovTicks;
};

/** What the parse worker answers beside the file it writes. */
export type ArtifactSummary = Pick<Artifact, 'mapName' | 'tickrate' | 'players' | 'rounds'> & {
  kills: ArtifactKill[];
  bomb?: BombEvent[];
};

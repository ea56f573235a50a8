/** One field of a class: its name, the game's type, and how it is stored. */
export type FieldSpec = {
  /**
   * May hold dots where a struct was flattened, as in `m_Collision.m_vecMins`. Names must be
   * unique within a class, because `findPlace` takes the first match.
   */
  name: string;
  /**
   * Also picks how values are written, so its spelling counts: `findPlace` knows a growing list
   * only by `CNetworkUtlVectorBase< ` and ` >` with exactly these spaces.
   */
  type: string;
  /**
   * `fixed64` writes a `uint64` as eight plain bytes and `qangle_precise` an angle in 20 bits.
   * `qangle` angles go out as coordinates, unless `bits` is 32.
   */
  encoder?: string;
  /**
   * Goes into the description, as 0 when left out. In writing values it matters for a `QAngle`
   * only, where 32 means three plain floats; other floats take 32 bits with or without it.
   */
  bits?: number;
  /** The serializer of a nested struct. */
  of?: string;
  /**
   * Overrules the type when values are written: `minusone` adds one, and any other codec means an
   * unsigned varint.
   */
  codec?: string;
};

/**
 * `rest` is spread last, but its type leaves out `name` and `type`, so it cannot replace them.
 */
const field = (name: string, type: string, rest: Omit<FieldSpec, 'name' | 'type'> = {}): FieldSpec => ({
  name,
  type,
  ...rest,
});
/**
 * `of` has to be a key of `serializers`, since the rest of a dotted name is looked up there. A new
 * entity announces each such field of its class with a true bit, even when no value inside the
 * struct is given.
 */
const struct = (name: string, of: string): FieldSpec => field(name, `${of}*`, { of });
/**
 * One field with a single path, so a change of one axis sends all three floats.
 */
const vector = (name: string) => field(name, 'Vector', { bits: 32 });
/**
 * Three fields with a path each, unlike `vector`: `m_vecVelocity.m_vec` gives
 * `m_vecVelocity.m_vecX`, `m_vecVelocity.m_vecY` and `m_vecVelocity.m_vecZ`, which can change one
 * by one.
 */
const floats = (prefix: string) =>
  ['X', 'Y', 'Z'].map((axis) => field(`${prefix}${axis}`, 'CNetworkedQuantizedFloat', { bits: 32 }));
/**
 * The class in `of` only shows up in the description; the value is an unsigned varint whatever it
 * points to.
 */
const handle = (name: string, of = 'CBaseEntity') => field(name, `CHandle< ${of} >`);
/**
 * A growing list in which every byte is an element with its own path. Appending to it sends the
 * new length and the new bytes that are not zero, not the whole list again.
 */
const bytes = (name: string) => field(name, 'CNetworkUtlVectorBase< uint8 >');
const time = (name: string) => field(name, 'GameTime_t', { bits: 32 });

/**
 * A position is spread over a whole-number cell and a float for each axis. The prefix differs
 * between kinds of entities, and values must be given under the one that the class has:
 * `m_skeletonInstance` for animated ones, `m_sceneNode` for the world and fires.
 */
const place = (node: string): FieldSpec[] => [
  ...['X', 'Y', 'Z'].map((axis) => field(`${node}.m_vecOrigin.m_cell${axis}`, 'uint16')),
  ...floats(`${node}.m_vecOrigin.m_vec`),
  field(`${node}.m_angRotation`, 'QAngle', { encoder: 'qangle_precise' }),
];

/**
 * Comes first in the classes that use it, so these fields have indexes 0 to 3 in all of them, with
 * the body component at 2. The place in the list is the index that paths use, so the order
 * matters.
 */
const entity = (body: string): FieldSpec[] => [
  field('m_flSimulationTime', 'float32', { codec: 'simulationTimeSerializer' }),
  handle('m_hOwnerEntity'),
  struct('CBodyComponent', body),
  field('m_iTeamNum', 'uint8'),
];
/**
 * The body of these entities also has a list of pose bytes after its place.
 */
const animated = entity('CBodyComponentBaseAnimGraph');
/**
 * Flattened names without a serializer of their own: they are found as whole names, at the top
 * level of the class.
 */
const collision = [vector('m_Collision.m_vecMins'), vector('m_Collision.m_vecMaxs')];

/**
 * Most weapon classes share this very array, so a change here reaches them all. `CC4` adds its own
 * field at the end, which leaves the shared indexes as they are.
 */
const weapon: FieldSpec[] = [
  ...animated,
  field('m_iClip1', 'int32', { codec: 'minusone' }),
  field('m_AttributeManager.m_Item.m_iItemDefinitionIndex', 'uint16'),
  field('m_OriginalOwnerXuidLow', 'uint32'),
  field('m_OriginalOwnerXuidHigh', 'uint32'),
  field('m_iOriginalTeamNumber', 'int32'),
  handle('m_hPrevOwner', 'CCSPlayerPawn'),
  field('m_bWasActiveWeaponWhenDropped', 'bool'),
  field('m_zoomLevel', 'int32'),
  field('m_pReserveAmmo', 'int32[2]'),
];

/**
 * Fields 0 to 8 of every projectile. Classes with more append theirs, so `m_bIsIncGrenade` of a
 * molotov is field 9.
 */
const projectile: FieldSpec[] = [
  ...animated,
  handle('m_hThrower', 'CCSPlayerPawn'),
  vector('m_vInitialVelocity'),
  field('m_nBounces', 'int32'),
  field('m_nExplodeEffectTickBegin', 'int32'),
  vector('m_vecExplodeEffectOrigin'),
];

/** Structs that are part of classes. */
const structs = {
  CBodyComponentBaseAnimGraph: [
    ...place('m_skeletonInstance'),
    bytes('m_animationController.m_SerializePoseRecipeAG2Dynamic'),
  ],
  CBodyComponentBaseModelEntity: place('m_sceneNode'),
  CCSPlayer_WeaponServices: [
    field('m_hMyWeapons', 'CNetworkUtlVectorBase< CHandle< CBasePlayerWeapon > >'),
    handle('m_hActiveWeapon', 'CBasePlayerWeapon'),
    field('m_iAmmo', 'uint16[32]'),
    bytes('m_networkAnimTiming'),
  ],
  CCSPlayer_ItemServices: [field('m_bHasDefuser', 'bool'), field('m_bHasHelmet', 'bool')],
  CCSPlayer_CameraServices: [
    field('m_vecCsViewPunchAngle', 'QAngle', { encoder: 'qangle_precise' }),
    field('m_nCsViewPunchAngleTick', 'GameTick_t'),
    field('m_flCsViewPunchAngleTickRatio', 'float32', { bits: 32 }),
  ],
  CCSPlayer_MovementServices: [
    field('m_flDuckAmount', 'float32', { bits: 32 }),
    field('m_nButtonDownMaskPrev', 'uint64'),
  ],
  CCSPlayer_AimPunchServices: [
    field('m_predictableBaseTick', 'GameTick_t'),
    field('m_predictableBaseTickInterpAmount', 'float32', { bits: 32 }),
    field('m_predictableBaseAngle', 'QAngle', { encoder: 'qangle', bits: 32 }),
    field('m_predictableBaseAngleVel', 'QAngle', { encoder: 'qangle', bits: 32 }),
    field('m_unpredictableBaseTick', 'GameTick_t'),
    field('m_unpredictableBaseAngle', 'QAngle', { encoder: 'qangle', bits: 32 }),
  ],
  CCSPlayerController_InGameMoneyServices: [field('m_iAccount', 'int32')],
  CCSGameRules: [
    field('m_bFreezePeriod', 'bool'),
    field('m_bWarmupPeriod', 'bool'),
    time('m_fRoundStartTime'),
    field('m_totalRoundsPlayed', 'int32'),
    field('m_bBombPlanted', 'bool'),
    field('m_iRoundWinStatus', 'int32'),
    field('m_eRoundWinReason', 'int32'),
    field('m_nRoundEndCount', 'uint8'),
    field('m_nRoundStartCount', 'uint8'),
  ],
} satisfies Record<string, FieldSpec[]>;

/** Classes of entities, with the fields that recordings of the real game hold and that matter to someone. */
const classes = {
  CWorld: entity('CBodyComponentBaseModelEntity'),
  CCSGameRulesProxy: [struct('m_pGameRules', 'CCSGameRules')],
  CCSTeam: [field('m_iTeamNum', 'uint8'), field('m_iScore', 'int32'), field('m_szTeamname', 'char[129]')],
  CCSPlayerController: [
    field('m_flSimulationTime', 'float32', { codec: 'simulationTimeSerializer' }),
    field('m_nTickBase', 'uint32'),
    field('m_iTeamNum', 'uint8'),
    field('m_iszPlayerName', 'char[128]'),
    field('m_steamID', 'uint64', { encoder: 'fixed64' }),
    struct('m_pInGameMoneyServices', 'CCSPlayerController_InGameMoneyServices'),
    handle('m_hPlayerPawn', 'CCSPlayerPawn'),
    field('m_bPawnIsAlive', 'bool'),
    field('m_iScore', 'int32'),
    field('m_iMVPs', 'int32'),
  ],
  CCSPlayerPawn: [
    ...animated,
    field('m_angEyeAngles', 'QAngle', { encoder: 'qangle_precise' }),
    field('m_iHealth', 'int32'),
    field('m_lifeState', 'uint8'),
    struct('m_pWeaponServices', 'CCSPlayer_WeaponServices'),
    struct('m_pItemServices', 'CCSPlayer_ItemServices'),
    struct('m_pCameraServices', 'CCSPlayer_CameraServices'),
    struct('m_pMovementServices', 'CCSPlayer_MovementServices'),
    struct('m_pAimPunchServices', 'CCSPlayer_AimPunchServices'),
    handle('m_hController', 'CBasePlayerController'),
    handle('m_hOriginalController', 'CCSPlayerController'),
    field('m_flFlashDuration', 'float32', { bits: 32 }),
    field('m_bIsScoped', 'bool'),
    field('m_ArmorValue', 'int32'),
    field('m_unCurrentEquipmentValue', 'uint16'),
    ...floats('m_vecVelocity.m_vec'),
  ],
  CAK47: weapon,
  CDEagle: weapon,
  CKnife: weapon,
  CWeaponAWP: weapon,
  CWeaponGlock: weapon,
  CWeaponHKP2000: weapon,
  CWeaponM4A1: weapon,
  CWeaponMP9: weapon,
  CWeaponTaser: weapon,
  CC4: [...weapon, field('m_bStartedArming', 'bool')],
  CFlashbang: weapon,
  CHEGrenade: weapon,
  CSmokeGrenade: weapon,
  CMolotovGrenade: weapon,
  CIncendiaryGrenade: weapon,
  CDecoyGrenade: weapon,
  CFlashbangProjectile: projectile,
  CHEGrenadeProjectile: projectile,
  CDecoyProjectile: projectile,
  CMolotovProjectile: [...projectile, field('m_bIsIncGrenade', 'bool')],
  CSmokeGrenadeProjectile: [
    ...projectile,
    field('m_nSmokeEffectTickBegin', 'int32'),
    field('m_bDidSmokeEffect', 'bool'),
    vector('m_vSmokeDetonationPos'),
    bytes('m_VoxelFrameData'),
    field('m_nVoxelFrameDataSize', 'int32'),
    field('m_nVoxelUpdate', 'int32'),
  ],
  CInferno: [
    ...entity('CBodyComponentBaseModelEntity'),
    field('m_firePositions', 'Vector[64]', { bits: 32 }),
    field('m_fireParentPositions', 'Vector[64]', { bits: 32 }),
    field('m_bFireIsBurning', 'bool[64]'),
    field('m_fireCount', 'int32'),
    field('m_nInfernoType', 'int32'),
  ],
  CPlantedC4: [
    ...animated,
    field('m_bBombTicking', 'bool'),
    field('m_nBombSite', 'int32'),
    field('m_bHasExploded', 'bool'),
    field('m_bBombDefused', 'bool'),
    field('m_bBeingDefused', 'bool'),
    handle('m_hBombDefuser', 'CCSPlayerPawn'),
  ],
  CPropDoorRotating: [
    ...animated,
    ...collision,
    field('m_eDoorState', 'DoorState_t'),
    field('m_bLocked', 'bool'),
    vector('m_closedPosition'),
    field('m_closedAngles', 'QAngle', { encoder: 'qangle' }),
  ],
  CDynamicProp: [...animated, ...collision],
  CPhysicsPropMultiplayer: [...animated, ...collision],
} satisfies Record<string, FieldSpec[]>;

/**
 * `satisfies` checks the table without widening its keys, so this is a union of the exact names.
 * Nested structs are not part of it.
 */
export type ClassName = keyof typeof classes;

/**
 * Keeps the order of the table above, `CWorld` first, and leaves out the nested structs.
 */
export const entityClasses = Object.keys(classes) as ClassName[];
/**
 * Typed by plain string because nested serializers are looked up by the text in `of`; a wrong name
 * therefore passes the type check and gives undefined. A class would replace a struct of the same
 * name.
 */
export const serializers: Readonly<Record<string, readonly FieldSpec[]>> = { ...structs, ...classes };

/** The game's events with the type of each value: 1 text, 2 float, 3 long, 4 short, 5 byte, 6 yes or no. */
export const gameEvents = {
  player_death: {
    userid: 4,
    userid_pawn: 3,
    attacker: 4,
    attacker_pawn: 3,
    assister: 4,
    assistedflash: 6,
    weapon: 1,
    headshot: 6,
    penetrated: 4,
    noscope: 6,
    thrusmoke: 6,
    attackerblind: 6,
  },
  player_hurt: {
    userid: 4,
    userid_pawn: 3,
    attacker: 4,
    attacker_pawn: 3,
    health: 5,
    armor: 5,
    weapon: 1,
    dmg_health: 4,
    dmg_armor: 5,
    hitgroup: 5,
  },
  player_blind: { userid: 4, attacker: 4, entityid: 4, blind_duration: 2 },
  weapon_fire: { userid: 4, weapon: 1, silenced: 6 },
  other_death: { otherid: 4, othertype: 1, attacker: 4, weapon: 1 },
  item_pickup: { userid: 4, item: 1, silent: 6, defindex: 3 },
  round_freeze_end: {},
  bomb_pickup: { userid: 4 },
  bomb_dropped: { userid: 4, entindex: 3 },
  bomb_beginplant: { userid: 4, site: 4 },
  bomb_planted: { userid: 4, site: 4 },
  bomb_begindefuse: { userid: 4, haskit: 6 },
  bomb_defused: { userid: 4, site: 4 },
  bomb_exploded: { userid: 4, site: 4 },
  hegrenade_detonate: { userid: 4, entityid: 4, x: 2, y: 2, z: 2 },
  flashbang_detonate: { userid: 4, entityid: 4, x: 2, y: 2, z: 2 },
  smokegrenade_detonate: { userid: 4, entityid: 4, x: 2, y: 2, z: 2 },
  smokegrenade_expired: { userid: 4, entityid: 4, x: 2, y: 2, z: 2 },
  decoy_started: { userid: 4, entityid: 4, x: 2, y: 2, z: 2 },
  decoy_detonate: { userid: 4, entityid: 4, x: 2, y: 2, z: 2 },
} as const satisfies Record<string, Record<string, number>>;

/**
 * The exact names, so that a misspelt event does not compile where this type is asked for.
 */
export type EventName = keyof typeof gameEvents;

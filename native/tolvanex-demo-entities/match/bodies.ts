/*
 * Reserves the slots in which a player's body keeps its values and turns them into positions,
 * velocities and angles for the rest of the match code. The slots belong to the entity class, so
 * they must be kept before anything is read from a body. On top of this, a stateful part follows
 * the aim kick, the flinch and the view kick of one player and tells what is left of them at a
 * server tick.
 */
import type { Vector } from '../../../src/shared/records/basics.ts';
import type { Entity, EntityClass } from '../recording/entity-class.ts';
import type { RecordingReader } from '../recording/recording-reader.ts';
import { AimPunch, viewPunchLeft, type Angles } from './aim-punch.ts';
import { keepInOrder, PositionFields, vectorOf } from './fields.ts';
import type { Player } from './players.ts';

/**
 * Each entry is a slot number into an entity's numbers, not a value. Fields kept with 3 take three
 * slots in a row, so yaw is read at the slot after pitch.
 */
const fieldsOf = (cls: EntityClass) => ({
  eyes: cls.keep('m_angEyeAngles', 3),
  health: cls.keep('m_iHealth'),
  lifeState: cls.keep('m_lifeState'),
  armor: cls.keep('m_ArmorValue'),
  duck: cls.keep('m_pMovementServices.m_flDuckAmount'),
  scoped: cls.keep('m_bIsScoped'),
  activeWeapon: cls.keep('m_pWeaponServices.m_hActiveWeapon'),
  weapons: cls.keepList('m_pWeaponServices.m_hMyWeapons'),
  ammo: cls.keepList('m_pWeaponServices.m_iAmmo'),
  defuser: cls.keep('m_pItemServices.m_bHasDefuser'),
  helmet: cls.keep('m_pItemServices.m_bHasHelmet'),
  equipValue: cls.keep('m_unCurrentEquipmentValue'),
  flashDuration: cls.keep('m_flFlashDuration'),
  velocity: keepInOrder(cls, ['m_vecVelocity.m_vecX', 'm_vecVelocity.m_vecY', 'm_vecVelocity.m_vecZ']),
  punch: cls.keep(['m_pAimPunchServices.m_predictableBaseAngle', 'm_aimPunchAngle'], 3),
  punchVelocity: cls.keep(['m_pAimPunchServices.m_predictableBaseAngleVel', 'm_aimPunchAngleVel'], 3),
  punchTick: cls.keep(['m_pAimPunchServices.m_predictableBaseTick', 'm_aimPunchTickBase']),
  punchFraction: cls.keep(['m_pAimPunchServices.m_predictableBaseTickInterpAmount', 'm_aimPunchTickFraction']),
  flinch: cls.keep('m_pAimPunchServices.m_unpredictableBaseAngle', 3),
  flinchTick: cls.keep('m_pAimPunchServices.m_unpredictableBaseTick'),
  viewPunch: cls.keep('m_pCameraServices.m_vecCsViewPunchAngle', 3),
  viewPunchTick: cls.keep('m_pCameraServices.m_nCsViewPunchAngleTick'),
  viewPunchFraction: cls.keep('m_pCameraServices.m_flCsViewPunchAngleTickRatio'),
});

/** Reads what the game keeps in players' bodies. */
export class Bodies {
  /**
   * Both stay undefined until keepFields has seen the class of the bodies.
   */
  fields!: ReturnType<typeof fieldsOf>;
  position!: PositionFields;
  private readonly reader: Pick<RecordingReader, 'isLost'>;

  constructor(reader: Pick<RecordingReader, 'isLost'>) {
    this.reader = reader;
  }

  keepFields(cls: EntityClass) {
    this.position = new PositionFields(cls);
    this.fields = fieldsOf(cls);
  }

  /**
   * Gives nothing while the reader is lost, even if the player has a body, so callers must cope
   * with a missing position.
   */
  positionOf(player: Player | undefined): Vector | undefined {
    return player?.body && !this.reader.isLost ? this.position.at(player.body) : undefined;
  }

  /** Units per second. */
  velocityOf({ body }: Player): Vector | null {
    return body ? vectorOf(body.numbers, this.fields.velocity) : null;
  }

  viewOf({ numbers }: Entity): Angles {
    return { pitch: numbers[this.fields.eyes]!, yaw: numbers[this.fields.eyes + 1]! };
  }

  /** The kick that a shot of this tick left with. */
  punchOf({ numbers }: Entity): Angles {
    return { pitch: numbers[this.fields.punch]!, yaw: numbers[this.fields.punch + 1]! };
  }

  /** When this body fired last, on the server's clock with its fraction. */
  firedTickOf({ numbers }: Entity): number {
    return numbers[this.fields.punchTick]! + numbers[this.fields.punchFraction]!;
  }
}

/** What shakes one player's aim and view, at any tick. */
export class Shaking {
  private readonly aim = new AimPunch();
  private readonly flinch = new AimPunch();
  private view = { written: 0, tick: 0 };
  private readonly bodies: Bodies;

  constructor(bodies: Bodies) {
    this.bodies = bodies;
  }

  /**
   * Needs one instance per player and ticks that do not go back, since AimPunch settles onwards
   * from where it last got to. Passing the same kick again on later ticks does not restart it.
   */
  at({ numbers }: Entity, serverTick: number, tickrate: number): { aim: Angles; view: Angles; flinch: Angles } {
    const { fields } = this.bodies;
    this.aim.set(
      numbers[fields.punchTick]! + numbers[fields.punchFraction]!,
      numbers[fields.punch]!,
      numbers[fields.punch + 1]!,
      numbers[fields.punchVelocity]!,
      numbers[fields.punchVelocity + 1]!,
    );
    // With no velocity a flinch just shrinks towards zero from its starting angles.
    this.flinch.set(numbers[fields.flinchTick]!, numbers[fields.flinch]!, numbers[fields.flinch + 1]!, 0, 0);
    const written = numbers[fields.viewPunchTick]!;
    // The clock is judged once, when its value changes. A written 20000 at server tick 10000
    // exceeds 15000 and becomes 10000; judged again at tick 14000, it would fall below 21000 and
    // wrongly be taken for whole ticks.
    if (written !== this.view.written) {
      // This one clock counts half ticks; newer builds may count whole ones like all others.
      this.view = { written, tick: written > serverTick * 1.5 ? written / 2 : written };
    }
    const left = viewPunchLeft(serverTick - this.view.tick - numbers[fields.viewPunchFraction]!, tickrate);
    return {
      aim: this.aim.at(serverTick, tickrate),
      view: { pitch: numbers[fields.viewPunch]! * left, yaw: numbers[fields.viewPunch + 1]! * left },
      flinch: this.flinch.at(serverTick, tickrate),
    };
  }
}

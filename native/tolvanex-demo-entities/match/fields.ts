import type { Vector } from '../../../src/shared/records/basics.ts';
import type { Entity, EntityClass } from '../recording/entity-class.ts';

/** Classes name the node that places them in the world in one of two ways. */
export const sceneNames = (name: string) => [
  `CBodyComponent.m_skeletonInstance.${name}`,
  `CBodyComponent.m_sceneNode.${name}`,
];

/** The handle of nothing, as fields and messages write it. */
export const noHandle = 0xffffff;

export const tenth = (value: number) => Math.round(value * 10) / 10 || 0;

/** Positions and other values to a tenth of a unit, as artifacts keep them. */
export const vectorOf = (values: ArrayLike<number>, at = 0): Vector => ({
  x: tenth(values[at] ?? 0),
  y: tenth(values[at + 1] ?? 0),
  z: tenth(values[at + 2] ?? 0),
});

/** Keeps fields side by side, so that the first slot stands for all. */
export function keepInOrder(cls: EntityClass, names: readonly (string | readonly string[])[]): number {
  const [first = 0] = names.map((name) => cls.keep(name));
  return first;
}

const cellUnits = 512;
const worldEdge = 16384;

/** Where an entity is: the world is cut into cells, and the offset lies inside one. */
export class PositionFields {
  private readonly cell: number;
  private readonly offset: number;

  constructor(cls: EntityClass) {
    const axes = (field: string) => ['X', 'Y', 'Z'].map((axis) => sceneNames(`m_vecOrigin.${field}${axis}`));
    this.cell = keepInOrder(cls, axes('m_cell'));
    this.offset = keepInOrder(cls, axes('m_vec'));
  }

  /** Axis 0 is x, 1 is y, 2 is z. */
  along({ numbers }: Entity, axis: number): number {
    return numbers[this.cell + axis]! * cellUnits - worldEdge + numbers[this.offset + axis]!;
  }

  at(entity: Entity): Vector {
    return { x: tenth(this.along(entity, 0)), y: tenth(this.along(entity, 1)), z: tenth(this.along(entity, 2)) };
  }
}

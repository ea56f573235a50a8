import { gridSide, voxelCount, voxelGeometry, voxelSizeUnits } from '../../../src/shared/smoke/voxel-grid.ts';

type Point = readonly [x: number, y: number, z: number];

/** Seconds of ticks between two records at 64 ticks a second. */
export const journalStepTicks = 7;
const seedCount = 44;
const seedReach = 20;
/** Steps at the end in which nothing is emitted any more. */
const fadingSteps = 28;

/** The records that a smoke grenade would send, one a step. `isWall` tells what is solid. */
export function writeSmokeJournal(origin: Point, steps: number, isWall: (at: Point) => boolean): Buffer[] {
  const walls = wallBlocks(origin, isWall);
  return Array.from({ length: steps }, (_, step) => {
    const stops = step >= steps - fadingSteps ? 1 : 0;
    if (step > 0) return record(step, Buffer.from([stops, 0, 0]));
    const blockCount = Buffer.alloc(2);
    blockCount.writeUInt16LE(walls.length);
    const seeds = seedPlaces(origin, isWall);
    return record(
      step,
      Buffer.concat([Buffer.from([stops, 3, seeds.length]), ...seeds, blockCount, ...walls, Buffer.from([0])]),
    );
  });
}

function record(step: number, body: Buffer): Buffer {
  const header = Buffer.alloc(4);
  header.writeUInt16LE(step);
  header.writeUInt16LE(body.length, 2);
  return Buffer.concat([header, body]);
}

const centreOf = ([x, y, z]: Point, cell: Point): Point => {
  const at = (origin: number, index: number) => origin + (index - (gridSide - 1) / 2) * voxelSizeUnits;
  return [at(x, cell[0]), at(y, cell[1]), at(z, cell[2])];
};

/** A low dome of cells around the canister, spread evenly but not regularly. */
function seedPlaces(origin: Point, isWall: (at: Point) => boolean): Buffer[] {
  const open: Point[] = [];
  for (let z = 16; z <= 20; z++) {
    for (let y = -4; y <= 4; y++) {
      for (let x = -4; x <= 4; x++) {
        const cell: Point = [16 + x, 16 + y, z];
        if (x * x + y * y <= seedReach && !isWall(centreOf(origin, cell))) open.push(cell);
      }
    }
  }
  const stride = Math.max(1, Math.floor(open.length / seedCount));
  return open
    .filter((_, i) => i % stride === 0)
    .slice(0, seedCount)
    .map((cell, i) => {
      const seed = Buffer.alloc(8);
      seed.set(cell);
      seed.writeFloatLE(i % 3 === 0 ? 0 : 0.2, 4);
      return seed;
    });
}

/** Solid cells in cubes of 64; open cubes are left out. */
function wallBlocks(origin: Point, isWall: (at: Point) => boolean): Buffer[] {
  const { x, y, z } = voxelGeometry();
  const blocks: Buffer[] = [];
  for (let cube = 0; cube < voxelCount / 64; cube++) {
    const block = Buffer.alloc(10);
    block.writeUInt16LE(cube);
    for (let bit = 0; bit < 64; bit++) {
      const index = cube * 64 + bit;
      if (isWall(centreOf(origin, [x[index]!, y[index]!, z[index]!]))) block[2 + (bit >> 3)]! |= 1 << (bit & 7);
    }
    if (block.subarray(2).some((byte) => byte !== 0)) blocks.push(block);
  }
  return blocks;
}

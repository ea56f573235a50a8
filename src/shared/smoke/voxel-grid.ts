/**
 * The cube of voxels around a smoke's origin. The simulation names a voxel by its Morton code, so that
 * 64 consecutive codes form one 4 × 4 × 4 cube; snapshots name it by its linear index.
 */
export const gridSide = 32;
export const voxelSizeUnits = 20;
export const voxelCount = gridSide ** 3;

/** Neighbours in face order: x − 1, x + 1, y − 1, y + 1, z − 1, z + 1. */
export const faceCount = 6;

export type VoxelGeometry = {
  x: Uint8Array;
  y: Uint8Array;
  z: Uint8Array;
  linear: Uint16Array;
  /** Six codes a voxel, −1 outside the grid. */
  neighbours: Int32Array;
  onEdge: Uint8Array;
};

export function mortonIndex(x: number, y: number, z: number): number {
  let index = 0;
  for (let bit = 0; bit < 5; bit++) {
    index |= ((x >> bit) & 1) << (3 * bit);
    index |= ((y >> bit) & 1) << (3 * bit + 1);
    index |= ((z >> bit) & 1) << (3 * bit + 2);
  }
  return index;
}

let geometry: VoxelGeometry | undefined;

export function voxelGeometry(): VoxelGeometry {
  return (geometry ??= buildGeometry());
}

/** The up to 26 voxels that touch this one. */
export function voxelsAround(index: number): number[] {
  const { x, y, z } = voxelGeometry();
  const around: number[] = [];
  const span = (centre: number) => [centre - 1, centre, centre + 1].filter((at) => at >= 0 && at < gridSide);
  for (const nearZ of span(z[index]!)) {
    for (const nearY of span(y[index]!)) {
      for (const nearX of span(x[index]!)) {
        const near = mortonIndex(nearX, nearY, nearZ);
        if (near !== index) around.push(near);
      }
    }
  }
  return around;
}

function buildGeometry(): VoxelGeometry {
  const built: VoxelGeometry = {
    x: new Uint8Array(voxelCount),
    y: new Uint8Array(voxelCount),
    z: new Uint8Array(voxelCount),
    linear: new Uint16Array(voxelCount),
    neighbours: new Int32Array(voxelCount * faceCount),
    onEdge: new Uint8Array(voxelCount),
  };
  const last = gridSide - 1;
  const codeOf = (x: number, y: number, z: number) =>
    Math.min(x, y, z) < 0 || Math.max(x, y, z) > last ? -1 : mortonIndex(x, y, z);

  for (let linear = 0; linear < voxelCount; linear++) {
    const x = linear & last;
    const y = (linear >> 5) & last;
    const z = linear >> 10;
    const code = mortonIndex(x, y, z);
    built.x[code] = x;
    built.y[code] = y;
    built.z[code] = z;
    built.linear[code] = linear;
    built.onEdge[code] = Number(Math.min(x, y, z) === 0 || Math.max(x, y, z) === last);
    built.neighbours.set(
      [
        codeOf(x - 1, y, z),
        codeOf(x + 1, y, z),
        codeOf(x, y - 1, z),
        codeOf(x, y + 1, z),
        codeOf(x, y, z - 1),
        codeOf(x, y, z + 1),
      ],
      code * faceCount,
    );
  }
  return built;
}

/** How far each sample of a square picture is from the nearest marked one, to within a tenth. */
export function distanceField(size: number, isMarked: (at: number) => boolean): Float32Array {
  const distance = new Float32Array(size * size);
  for (let at = 0; at < distance.length; at++) distance[at] = isMarked(at) ? 0 : size;
  // Forth with the neighbours already passed, then back with the others.
  for (const way of [1, -1]) {
    const start = way > 0 ? 0 : size - 1;
    for (let y = start; y >= 0 && y < size; y += way) {
      for (let x = start; x >= 0 && x < size; x += way) {
        const at = y * size + x;
        let nearest = distance[at]!;
        if (nearest === 0) continue;
        const before = at - way * size;
        nearest = Math.min(nearest, (distance[before] ?? size) + 1);
        if (x > 0) nearest = Math.min(nearest, (distance[before - 1] ?? size) + Math.SQRT2);
        if (x < size - 1) nearest = Math.min(nearest, (distance[before + 1] ?? size) + Math.SQRT2);
        if (x !== start) nearest = Math.min(nearest, distance[at - way]! + 1);
        distance[at] = nearest;
      }
    }
  }
  return distance;
}

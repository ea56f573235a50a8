/** The view's horizontal angle in degrees, on the 4:3 basis that the game counts in. */
export function viewFovForWeapon(weapon: string, zoomLevel?: number): number {
  if (!zoomLevel || zoomLevel < 1) return 90;
  const name = weapon.toLowerCase();
  if (/aug|sg ?55/.test(name)) return 55;
  if (zoomLevel < 2) return 40;
  return name.includes('awp') ? 10 : 15;
}

/** Half the horizontal angle that a 16:9 picture shows of such a view. */
export const widescreenHalfFov = (fov: number) =>
  (Math.atan((16 / 9) * (3 / 4) * Math.tan((fov / 2) * (Math.PI / 180))) * 180) / Math.PI;

/*
 * Gives Windows an .ico file and every other platform a .png.
 */
import { join } from 'node:path';

export const iconPath = join(
  import.meta.dirname,
  '../../assets',
  process.platform === 'win32' ? 'icon.ico' : 'icon.png',
);

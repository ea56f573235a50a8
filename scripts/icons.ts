// Draws assets/icon.png and assets/icon.ico from the page's icon.svg. Run it after a change of that picture:
// node scripts/icons.ts
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { findBrowser } from '../src/node/shell/find-browser.ts';
import { root } from './setup.js';

/**
 * `rgba` has four bytes for each pixel, the top row first; `png` is the same canvas, packed.
 */
type Picture = { size: number; png: Buffer; rgba: Buffer };

/**
 * Chromium's sandbox doesn't start for root, so it is off for that user alone. Windows has no
 * `getuid`: there `undefined !== 0` keeps it on.
 */
const browser = await chromium.launch({
  executablePath: findBrowser(),
  chromiumSandbox: process.getuid?.() !== 0,
});
const page = await browser.newPage();
const svg = readFileSync(join(root, 'src/components/app/icon.svg'), 'utf8');

/**
 * Only plain values come back from the page, so the PNG travels as base64 and the pixels as an
 * array of numbers; both become buffers here.
 */
async function draw(size: number): Promise<Picture> {
  const { png, rgba } = await page.evaluate(
    async ([source, side]) => {
      const image = new Image(side, side);
      image.src = `data:image/svg+xml,${encodeURIComponent(source)}`;
      // An image that isn't loaded yet would leave the canvas empty.
      await image.decode();
      const canvas = Object.assign(document.createElement('canvas'), { width: side, height: side });
      const context = canvas.getContext('2d')!;
      context.drawImage(image, 0, 0, side, side);
      const pixels = Array.from(context.getImageData(0, 0, side, side).data);
      return { png: canvas.toDataURL('image/png').split(',')[1]!, rgba: pixels };
    },
    [svg, size] as const,
  );
  return { size, png: Buffer.from(png, 'base64'), rgba: Buffer.from(rgba) };
}

/** A picture as Windows keeps it in an icon: blue first, the lowest row first, then an unused mask. */
function bitmap({ size, rgba }: Picture) {
  const header = Buffer.alloc(40);
  header.writeUInt32LE(40, 0);
  header.writeInt32LE(size, 4);
  // The height counts the colour rows and the mask rows together, hence twice the size.
  header.writeInt32LE(size * 2, 8);
  header.writeUInt16LE(1, 12);
  header.writeUInt16LE(32, 14);
  const rows = Array.from({ length: size }, (_, y) => {
    // For size 16, `y` = 0 takes bytes 960 to 1024, the lowest row. `Buffer.from` copies them, so
    // the swap leaves `rgba` as it was.
    const row = Buffer.from(rgba.subarray((size - 1 - y) * size * 4, (size - y) * size * 4));
    for (let x = 0; x < row.length; x += 4) row.writeUInt32LE(swapRedAndBlue(row.readUInt32LE(x)), x);
    return row;
  });
  // One bit for each pixel, filled up to whole groups of four bytes: size 20 needs 4 bytes a row,
  // size 40 needs 8.
  const maskRowBytes = Math.ceil(size / 32) * 4;
  return Buffer.concat([header, ...rows, Buffer.alloc(maskRowBytes * size)]);
}

/**
 * Green and alpha stay in place: 0xff332211 becomes 0xff112233. Bitwise results are signed, and
 * without `>>> 0` an opaque pixel would be negative, which `writeUInt32LE` refuses.
 */
const swapRedAndBlue = (pixel: number) =>
  ((pixel & 0xff00ff00) | ((pixel & 0xff) << 16) | ((pixel >>> 16) & 0xff)) >>> 0;

function icon(pictures: Picture[]) {
  // Only the largest may be a PNG: older parts of Windows read no other size packed.
  const images = pictures.map((picture) => (picture.size === 256 ? picture.png : bitmap(picture)));
  const directory = Buffer.alloc(6 + 16 * pictures.length);
  directory.writeUInt16LE(1, 2);
  directory.writeUInt16LE(pictures.length, 4);
  let offset = directory.length;
  pictures.forEach(({ size }, i) => {
    const entry = 6 + 16 * i;
    const length = images[i]!.length;
    // A byte ends at 255, so the format writes 256 as 0.
    directory.writeUInt8(size % 256, entry);
    directory.writeUInt8(size % 256, entry + 1);
    directory.writeUInt16LE(1, entry + 4);
    directory.writeUInt16LE(32, entry + 6);
    directory.writeUInt32LE(length, entry + 8);
    directory.writeUInt32LE(offset, entry + 12);
    offset += length;
  });
  return Buffer.concat([directory, ...images]);
}

const pictures: Picture[] = [];
// The largest comes last: `icon.png` is taken from the end of this list.
for (const size of [16, 20, 24, 32, 40, 48, 64, 256]) pictures.push(await draw(size));
await browser.close();

mkdirSync(join(root, 'assets'), { recursive: true });
writeFileSync(join(root, 'assets/icon.png'), pictures.at(-1)!.png);
writeFileSync(join(root, 'assets/icon.ico'), icon(pictures));

/*
 * Recolours a radar picture for the board by stacking draws on a canvas, with blend modes and
 * filters between them. The picture first loses most of its colour and is shaded by the theme; on
 * a light board that canvas then goes through a second step, which adds a shadow. Both steps keep
 * their result in the canvas cache. A picture of width 0 gives nothing, and nothing is cached for
 * it.
 */
import { radarSizePx } from '../../../../shared/maps/radar-calibration.ts';
import type { ThemePalette } from '../../../../shared/theme/palette.ts';
import { cachedCanvas } from './radar-cache.ts';

type Picture = CanvasImageSource & { width: number; height: number };
/** Clear where the map has no ground: the board shows there. */
type RadarTint = (radar: string, picture: Picture, palette: ThemePalette) => HTMLCanvasElement | undefined;

const desaturation = 0.8;
const darkening = 0.42;

function blank(): [HTMLCanvasElement, CanvasRenderingContext2D] {
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = radarSizePx;
  return [canvas, canvas.getContext('2d')!];
}

const draw = (ctx: CanvasRenderingContext2D, picture: CanvasImageSource) =>
  ctx.drawImage(picture, 0, 0, radarSizePx, radarSizePx);

/** Lifts the map off a light board by a shadow. */
const lightRadar: RadarTint = (radar, picture) =>
  picture.width
    ? cachedCanvas(`${radar}|light|${radarSizePx}`, () => {
        const [ground, groundContext] = blank();
        draw(groundContext, picture);
        // Faint edges fade: they would throw a shadow too.
        groundContext.globalCompositeOperation = 'destination-in';
        // Drawn into itself, the alpha is multiplied: 0.5 becomes 0.25, while 1 stays 1.
        draw(groundContext, picture);
        const [canvas, ctx] = blank();
        ctx.shadowColor = 'rgba(40,36,28,0.22)';
        ctx.shadowBlur = 12;
        ctx.shadowOffsetY = 3;
        draw(ctx, ground);
        // Once more without a shadow, to cover more of what shows through half-clear ground.
        ctx.shadowColor = 'transparent';
        draw(ctx, ground);
        return canvas;
      })
    : undefined;

/** The radar as quiet ground under the data, which has all the colour. */
const themedRadar: RadarTint = (radar, picture, { boardBg, mode }) =>
  picture.width
    ? cachedCanvas([radar, mode, boardBg, desaturation, darkening, radarSizePx].join('|'), () => {
        const isLight = mode === 'light';
        const [canvas, ctx] = blank();
        ctx.globalAlpha = isLight ? 1 : 0.92;
        draw(ctx, picture);
        ctx.globalCompositeOperation = 'saturation';
        // Grey has no saturation, and this blend mode takes only that from it; at 0.8 alpha a
        // fifth of the colour stays.
        ctx.filter = 'saturate(0)';
        ctx.globalAlpha = desaturation;
        draw(ctx, picture);
        ctx.filter = 'none';
        // From here on paint lands only where the map already is, so areas without ground stay
        // clear.
        ctx.globalCompositeOperation = 'source-atop';
        if (isLight) {
          ctx.globalAlpha = 0.34;
          ctx.fillStyle = boardBg;
          ctx.fillRect(0, 0, radarSizePx, radarSizePx);
        } else {
          // The picture in black at 0.42 alpha leaves 58% of the brightness: 200 becomes 116.
          ctx.filter = 'brightness(0)';
          ctx.globalAlpha = darkening;
          draw(ctx, picture);
          ctx.filter = 'none';
        }
        return canvas;
      })
    : undefined;

/** The ground that the board draws on. */
export const radarGround: RadarTint = (radar, picture, palette) => {
  const ground = themedRadar(radar, picture, palette);
  // The board colour is part of the key, because the light canvas is made from ground tinted with
  // it.
  return ground && palette.mode === 'light' ? lightRadar(`${radar}|${palette.boardBg}`, ground, palette) : ground;
};

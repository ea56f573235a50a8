/** Takes #rgb and #rrggbb; the number sign may be missing. */
export function hexToRgb(hex: string): [number, number, number] {
  const digits = hex.replace('#', '');
  const full = digits.length === 3 ? digits.replaceAll(/./g, '$&$&') : digits;
  const value = Number.parseInt(full, 16);
  return [value >> 16, (value >> 8) & 255, value & 255];
}

export const hexToRgbText = (hex: string) => hexToRgb(hex).join(',');

export const hexToRgba = (hex: string, alpha: number) => `rgba(${hexToRgb(hex).join(', ')}, ${alpha})`;

const rounded = (value: number) => Math.round(value * 10) / 10;

/** The triple that style sheets wrap in `hsl()`, so that they can add an alpha of their own. */
export function hexToHslTriple(hex: string) {
  const [r, g, b] = hexToRgb(hex).map((channel) => channel / 255) as [number, number, number];
  const max = Math.max(r, g, b);
  const min = Math.min(r, g, b);
  const delta = max - min;
  const lightness = (max + min) / 2;
  let hue = 0;
  let saturation = 0;
  if (delta > 0) {
    saturation = delta / (1 - Math.abs(2 * lightness - 1));
    if (max === r) hue = ((g - b) / delta) % 6;
    else if (max === g) hue = (b - r) / delta + 2;
    else hue = (r - g) / delta + 4;
    hue = hue * 60 + (hue < 0 ? 360 : 0);
  }
  return `${rounded(hue)} ${rounded(saturation * 100)}% ${rounded(lightness * 100)}%`;
}

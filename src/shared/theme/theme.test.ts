/*
 * Checks the theme modules together, from reading hex text to the finished style sheet. The preset
 * tests run on the real preset data, so some changes to a colour or to the list's order show up
 * here.
 */
import { expect, test } from 'vitest';
import { hexToHslTriple, hexToRgb, hexToRgba } from './colors.ts';
import { themePalette } from './palette.ts';
import { themePresets } from './presets.ts';
import { styleTokens } from './style-tokens.ts';
import { isThemePreset, resolveTheme } from './theme.ts';

// The short form doubles each digit, so #abc reads as aa, bb, cc, and the leading # may be
// missing. Triples are rounded to one decimal.
test.each([
  { hex: '#abc', rgb: [170, 187, 204], hsl: '210 25% 73.3%' },
  { hex: 'ffffff', rgb: [255, 255, 255], hsl: '0 0% 100%' },
  { hex: '#0c121b', rgb: [12, 18, 27], hsl: '216 38.5% 7.6%' },
  { hex: '#e11d48', rgb: [225, 29, 72], hsl: '346.8 77.2% 49.8%' },
])('reads $hex', ({ hex, rgb, hsl }) => {
  expect(hexToRgb(hex)).toEqual(rgb);
  expect(hexToHslTriple(hex)).toBe(hsl);
  expect(hexToRgba(hex, 0.5)).toBe(`rgba(${rgb.join(', ')}, 0.5)`);
});

test.each([
  { asked: undefined, expected: 'fathom' },
  { asked: 'admiralty', expected: 'admiralty' },
  { asked: 'gone', expected: 'default' },
])('preset $asked resolves to $expected', ({ asked, expected }) => {
  expect(resolveTheme(asked)).toMatchObject({ presetId: expected, mode: 'dark' });
  // True only for admiralty: a missing or unknown name still resolves to a preset, but isn't the
  // name of one.
  expect(isThemePreset(asked)).toBe(asked === expected);
});

test('a light palette keeps the sides of the dark set and takes only their inks from the light one', () => {
  for (const { id, dark, light } of themePresets) {
    expect(themePalette(id, 'light')).toMatchObject({
      ct: dark.ct,
      t: dark.t,
      ctInk: light.ct,
      tInk: light.t,
      you: dark.youStrong,
      youInk: light.youStrong,
      casing: '#0b0e13',
    });
    // In dark mode the ink and the side are the same colour.
    expect(themePalette(id, 'dark')).toMatchObject({ ctInk: dark.ct, you: dark.you, boardBg: '#0b0e13' });
  }
});

test('the shipped style sheet holds the colours of the default preset; update it with `vitest run -u`', async () => {
  // The formatter writes single quotes.
  const css = styleTokens('default').replaceAll('"', "'");
  // The style text ends at its closing brace, so the file's last line break is added here.
  await expect(`${css}\n`).toMatchFileSnapshot('../../components/theme/default-theme.css');
});

/*
 * Writes a preset as CSS text with one block of custom properties for each mode. Two tables map
 * property names to colour fields, and block resolves the preset, converts the hex values and
 * joins the lines. Both blocks carry the same property names, so the dark one replaces the light
 * one completely.
 */
import { hexToHslTriple } from './colors.ts';
import type { ColorSet, FixedColors, ThemeMode } from './presets.ts';
import { resolveTheme } from './theme.ts';

/**
 * A new colour reaches the style sheet only once it is listed here; the two title bar colours are
 * left out. The order of the entries is the order in the output, which the snapshot test compares
 * as text.
 */
const colorProperties: Record<string, keyof ColorSet> = {
  '--background': 'background',
  '--foreground': 'foreground',
  '--card': 'card',
  '--card-foreground': 'cardForeground',
  '--popover': 'popover',
  '--popover-foreground': 'popoverForeground',
  '--surface-2': 'surface2',
  '--primary': 'primary',
  '--primary-foreground': 'primaryForeground',
  '--wordmark-accent': 'wordmarkAccent',
  '--secondary': 'secondary',
  '--secondary-foreground': 'secondaryForeground',
  '--muted': 'muted',
  '--muted-foreground': 'mutedForeground',
  '--accent': 'accent',
  '--accent-foreground': 'accentForeground',
  '--destructive': 'destructive',
  '--destructive-foreground': 'destructiveForeground',
  '--border': 'border',
  '--input': 'input',
  '--ring': 'ring',
  '--scrollbar-thumb': 'scrollbarThumb',
  '--you': 'you',
  '--you-strong': 'youStrong',
  '--side-ct': 'ct',
  '--side-t': 't',
  '--good': 'good',
  '--bad': 'bad',
  '--warning': 'warning',
  '--c4': 'c4',
  '--compare': 'compare',
  '--pro': 'pro',
  '--leetify': 'leetify',
  '--cs2-success': 'success',
};

const fixedProperties: Record<string, keyof FixedColors> = {
  '--board-bg': 'boardBg',
  '--fight-card': 'fightCard',
  '--fight-card-hover': 'fightCardHover',
  '--chart-well': 'chartWell',
};

/**
 * `:root` and `.dark` have equal specificity, so if the class stands on the root element the later
 * block wins. That is why styleTokens writes dark second.
 */
function block(selector: string, presetId: string, mode: ThemeMode) {
  const { colors, fixed, radius, fonts } = resolveTheme(presetId, mode);
  // Colours become bare triples without hsl() around them, so #0c121b is written as 216 38.5%
  // 7.6%. Radius and fonts are already CSS and skip the conversion.
  const properties = [
    ...Object.entries(colorProperties).map(([name, field]) => [name, hexToHslTriple(colors[field])]),
    ...Object.entries(fixedProperties).map(([name, field]) => [name, hexToHslTriple(fixed[field])]),
    ['--radius', radius],
    ['--font-sans', fonts.sans],
    ['--font-mono', fonts.mono],
  ];
  return `${selector} {\n${properties.map(([name, value]) => `  ${name}: ${value};\n`).join('')}}`;
}

/** A preset's custom properties as style text: light on the page, dark wherever the class `dark` stands. */
export const styleTokens = (presetId: string) =>
  `${block(':root', presetId, 'light')}\n${block('.dark', presetId, 'dark')}`;

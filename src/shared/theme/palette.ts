/*
 * Flattens one preset and mode into a single object of colour strings and font stacks. Most values
 * come from the set that resolveTheme picks for the mode, while some are read straight from the
 * preset's dark set or its fixed colours, whatever the mode. An id that no preset has yields the
 * first preset's colours.
 */
import { hexToRgba, hexToRgbText } from './colors.ts';
import type { ThemeMode, ThemePresetId } from './presets.ts';
import { resolveTheme, themePreset } from './theme.ts';

const lightBoardBg: Record<ThemePresetId, string> = {
  default: '#ebebf0',
  'field-glass': '#e6e5d6',
  admiralty: '#e3e7ed',
  fathom: '#dce3ee',
};

/** Ready colours and fonts for canvases, which can't read custom properties at drawing speed. */
export function themePalette(presetId: string, mode: ThemeMode) {
  // The id comes from the preset that was found, not from the argument, so the lookup in
  // lightBoardBg below has an entry: 'gone' becomes 'default' and a light board of #ebebf0.
  const { id, dark, fixed } = themePreset(presetId);
  const { colors, fonts } = resolveTheme(presetId, mode);
  const light = mode === 'light';
  // Dots, trails and marks keep their dark-mode colours on a light board; only words change to an ink.
  const you = light ? dark.youStrong : dark.you;
  // For admiralty in light mode, ct stays #82a7eb while ctInk is #2f5ba1, and you is #803197 while
  // youInk is #6e2488.
  return {
    presetId: id,
    mode,
    ct: dark.ct,
    t: dark.t,
    ctRgb: hexToRgbText(dark.ct),
    tRgb: hexToRgbText(dark.t),
    ctInk: colors.ct,
    tInk: colors.t,
    you,
    youRgb: hexToRgbText(you),
    youInk: light ? colors.youStrong : dark.you,
    good: colors.good,
    bad: colors.bad,
    warning: colors.warning,
    c4: colors.c4,
    primary: colors.primary,
    primaryRgb: hexToRgbText(colors.primary),
    wordmarkAccent: colors.wordmarkAccent,
    foreground: colors.foreground,
    mutedForeground: colors.mutedForeground,
    card: colors.card,
    border: colors.border,
    boardBg: light ? lightBoardBg[id] : fixed.boardBg,
    casing: fixed.boardBg,
    fightCard: fixed.fightCard,
    chartWell: fixed.chartWell,
    dotWell: hexToRgba(fixed.fightCard, 0.92),
    dotOutline: hexToRgba(fixed.boardBg, 0.84),
    hoverRing: 'rgba(255,255,255,0.86)',
    blindFill: '#ffffff',
    nameInk: light ? colors.foreground : hexToRgba(dark.foreground, 0.92),
    nameHalo: light ? hexToRgba(colors.card, 0.94) : hexToRgba(fixed.boardBg, 0.9),
    siteBorder: hexToRgba(colors.foreground, light ? 0.28 : 0.24),
    shadowColor: light ? 'rgba(20,22,22,0.16)' : 'rgba(0,0,0,0.45)',
    fontSans: fonts.sans,
    fontMono: fonts.mono,
  };
}

export type ThemePalette = ReturnType<typeof themePalette>;

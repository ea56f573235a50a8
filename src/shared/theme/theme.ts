/*
 * Turns a stored preset name and mode into the values to draw with. Lookup never fails: a missing
 * name and an unknown one each have their own fallback, and resolveTheme then picks the mode's
 * colours and adds fonts, rgb text and title bar colours.
 */
import { hexToRgbText } from './colors.ts';
import { type ThemeMode, type ThemePreset, type ThemePresetId, themePresetIds, themePresets } from './presets.ts';

export const fallbackPresetId: ThemePresetId = 'fathom';

const defaultFonts = {
  sans: 'system-ui, "Segoe UI", sans-serif',
  mono: 'ui-monospace, "Cascadia Mono", "Consolas", monospace',
};

export const isThemePreset = (value: unknown): value is ThemePresetId =>
  themePresetIds.includes(value as ThemePresetId);

/** A name that no preset has, from an older or newer version, gives the plain look. */
export function themePreset(id: string = fallbackPresetId): ThemePreset {
  // The default parameter covers only undefined. A null from a settings file finds nothing here
  // and gets the first preset, not fathom.
  const preset = themePresets.find((known) => known.id === id) ?? themePresets[0];
  return preset as ThemePreset;
}

/** Both names may be whatever the settings file holds. */
export function resolveTheme(presetId?: string, wantedMode?: ThemeMode) {
  const preset = themePreset(presetId);
  // Anything but exactly 'light' counts as dark, a missing mode included.
  const mode: ThemeMode = wantedMode === 'light' ? 'light' : 'dark';
  const colors = preset[mode];
  // The rgb texts follow the chosen mode, unlike ctRgb and tRgb in themePalette, which stay with
  // the dark set.
  return {
    presetId: preset.id,
    mode,
    radius: preset.radius,
    fonts: { ...defaultFonts, ...preset.fonts },
    colors,
    fixed: preset.fixed,
    rgb: {
      ct: hexToRgbText(colors.ct),
      t: hexToRgbText(colors.t),
      you: hexToRgbText(colors.you),
      good: hexToRgbText(colors.good),
      bad: hexToRgbText(colors.bad),
    },
    titleBar: { theme: mode, color: colors.titleBarBg, symbolColor: colors.titleBarSymbol },
  };
}

export type ResolvedTheme = ReturnType<typeof resolveTheme>;

export const titleBarColors = (presetId?: string, mode?: ThemeMode) => resolveTheme(presetId, mode).titleBar;

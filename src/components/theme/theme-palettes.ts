import { useSyncExternalStore } from 'react';
import { type ThemePalette, themePalette } from '../../shared/theme/palette.ts';
import type { ThemeMode } from '../../shared/theme/presets.ts';
import { currentTheme, onThemeChange } from './apply-theme.ts';

/** Made again only for another preset or mode: a canvas asks every frame. */
function remembered(modeNow: () => ThemeMode) {
  let palette: ThemePalette | undefined;
  return () => {
    const { presetId } = currentTheme();
    const mode = modeNow();
    if (palette?.presetId !== presetId || palette.mode !== mode) palette = themePalette(presetId, mode);
    return palette;
  };
}

export const currentThemePalette = remembered(() => currentTheme().mode);

/** For whatever is drawn over a recording, in light mode too. */
export const darkThemePalette = remembered(() => 'dark');

export function useThemePalette(isOverRecording = false) {
  return useSyncExternalStore(onThemeChange, isOverRecording ? darkThemePalette : currentThemePalette);
}

/*
 * Feeds the settings that the client sends into `settingsModel`, and carries each change of the
 * model over to the shortcuts and the document's theme. Startup waits for the returned promise
 * before it draws.
 */
import type { Settings } from '../../shared/records/settings.ts';
import { fallbackPresetId } from '../../shared/theme/theme.ts';
import { keybindsStore } from '../keys/keybinds-store.ts';
import { settingsModel } from '../settings/settings.ts';
import { applyThemePreset } from '../theme/apply-theme.ts';
import { client } from './rpc/procedures.ts';

/** Keeps colours and keys as the user has set them. Resolves with the first settings. */
export function followSettings(): Promise<void> {
  // What the document shows now: a change of other settings doesn't apply the theme again.
  let painted: Settings | undefined;
  const apply = () => {
    const { themePreset = fallbackPresetId, themeMode = 'dark', keybinds } = settingsModel.settings();
    // Comes before the early return, since keys can change while the theme stays.
    keybindsStore.setOverrides(keybinds ?? {});
    if (painted?.themePreset === themePreset && painted.themeMode === themeMode) return;
    painted = { themePreset, themeMode };
    applyThemePreset(document.documentElement, themePreset, themeMode);
  };
  // Listens before the subscription starts, so that the first settings aren't missed.
  settingsModel.subscribe(apply);
  return new Promise((resolve) => {
    client.settings.get.subscribe(undefined, {
      onData(settings) {
        settingsModel.receive(settings);
        resolve();
      },
      onError: (error) => console.error('settings.get ended:', error),
    });
  });
}

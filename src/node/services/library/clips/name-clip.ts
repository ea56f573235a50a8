import type { SettingsStore } from '../../settings/settings-store.ts';

/** Without a name it has its file's again. */
export function nameClip(settings: SettingsStore, clipPath: string, name: string) {
  const { [clipPath]: _former, ...others } = settings.getSettings().clipNames ?? {};
  return settings.setSettings({ clipNames: name ? { ...others, [clipPath]: name } : others });
}

import type { SettingsStore } from '../../settings/settings-store.ts';
import { movedPaths } from '../filing/moved-matches.ts';

/** Without a name it has its file's again. */
export function nameClip(settings: SettingsStore, clipPath: string, name: string) {
  const { [clipPath]: _former, ...others } = settings.getSettings().clipNames ?? {};
  return settings.setSettings({ clipNames: name ? { ...others, [clipPath]: name } : others });
}

/** Gives clips that are listed under another path now, such as after a move of the library, what they had. */
export async function followMovedClips(
  settings: Pick<SettingsStore, 'getSettings' | 'setSettings'>,
  listed: readonly string[],
) {
  const { clipNames = {}, clipYoutubeIds = {} } = settings.getSettings();
  const moved = movedPaths(new Set(Object.keys({ ...clipNames, ...clipYoutubeIds })), listed);
  if (moved.size === 0) return;
  const follow = (facts: Record<string, string>) =>
    Object.fromEntries(Object.entries(facts).map(([path, fact]) => [moved.get(path) ?? path, fact]));
  await settings.setSettings({ clipNames: follow(clipNames), clipYoutubeIds: follow(clipYoutubeIds) });
}

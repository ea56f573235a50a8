import { homedir } from 'node:os';
import { isAbsolute, join } from 'node:path';

type Environment = Record<string, string | undefined>;

const appData = (env: Environment, platform: NodeJS.Platform) => {
  if (platform === 'win32') return env.APPDATA ?? join(homedir(), 'AppData', 'Roaming');
  if (platform === 'darwin') return join(homedir(), 'Library', 'Application Support');
  return env.XDG_CONFIG_HOME ?? join(homedir(), '.config');
};

/** The user data folder. `TOLVANEX_PROFILE` is a whole folder, or a name that sets a second profile apart. */
export function profileFolder(env: Environment = process.env, platform = process.platform): string {
  const profile = env.TOLVANEX_PROFILE?.trim();
  if (profile && isAbsolute(profile)) return profile;
  // A name becomes part of a folder's name: nothing in it may lead elsewhere.
  const suffix = profile ? `-${profile.replace(/[^\w .-]/g, '_')}` : '';
  return join(appData(env, platform), `Tolvanex${suffix}`);
}

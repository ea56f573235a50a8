import { readInstanceConfig } from '../instance.ts';
import { startApp } from '../main.ts';
import { profileFolder } from '../profile.ts';
import { createBrowserShell } from '../shell/browser-shell.ts';

const profile = profileFolder();
const shell = createBrowserShell({ profile, openBrowser: process.env.TOLVANEX_NO_WINDOW !== '1' });
await startApp({ shell, profile, instance: readInstanceConfig() });

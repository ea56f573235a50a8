/*
 * Runs the app with a browser as its window. When no shell comes back, it prints a line and starts
 * nothing.
 */
import { readInstanceConfig } from '../instance.ts';
import { startApp } from '../main.ts';
import { profileFolder } from '../profile.ts';
import { createBrowserShell } from '../shell/browser-shell.ts';

const profile = profileFolder();
const shell = await createBrowserShell({ profile, startBrowser: process.env.TOLVANEX_NO_WINDOW !== '1' });
if (shell) await startApp({ shell, profile, instance: readInstanceConfig() });
else console.log('Tolvanex runs already.');

/*
 * Runs the app without a window, and listens for requests once the start is through. Without a
 * shell it reports the profile as taken and ends with code 1.
 */
import { Console } from 'node:console';
import { readInstanceConfig } from '../instance.ts';
import { startApp } from '../main.ts';
import { profileFolder } from '../profile.ts';
import { createHeadlessShell } from '../shell/headless-shell.ts';

// Standard output carries nothing but answers.
globalThis.console = new Console(process.stderr);

const profile = profileFolder();
const shell = await createHeadlessShell(profile);
if (shell) {
  await startApp({ shell, profile, instance: readInstanceConfig() });
  shell.listen();
} else {
  console.error(`Tolvanex already runs with the profile ${profile}.`);
  process.exitCode = 1;
}

/*
 * Runs the app inside Electron, with two schemes of its own for media. A start that fails shows
 * its message in a box and ends the process with code 1.
 */
import { app, dialog } from 'electron';
import { readInstanceConfig } from '../instance.ts';
import { startApp } from '../main.ts';
import { profileFolder } from '../profile.ts';
import { createElectronShell } from '../shell/electron-shell.ts';

const profile = profileFolder();
const shell = createElectronShell({ profile, mediaSchemes: ['file-stream', 'team-stream'] });
// Not awaited: Electron becomes ready only after this module has run.
if (shell) {
  startApp({ shell, profile, instance: readInstanceConfig() }).catch((error: Error) => {
    dialog.showErrorBox('Tolvanex could not start', error.message);
    app.exit(1);
  });
}

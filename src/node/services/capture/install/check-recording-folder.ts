/*
 * Keeps the saved recording folder in step with the Steam account that is signed in. The two
 * folders are compared by the end of their newest recording, and the signed-in account's folder
 * replaces the saved one only when its recording is newer. The change goes through the save
 * function, which also reports the old and the new path.
 */
import type { Settings } from '../../../../shared/records/settings.ts';
import type { AppLog } from '../../logging/app-log.ts';
import type { Diagnostics } from '../../logging/diagnostics.ts';
import { isSamePath } from '../../storage/files/compare-paths.ts';
import { listRecordingClips } from '../recording/recording-clips.ts';
import type { SteamAccounts } from './steam-accounts.ts';

type SaveNeeds = {
  settings: { getSettings(): Settings; setSettings(changes: Settings): Promise<unknown> };
  diagnostics: Diagnostics;
};

type Needs = SaveNeeds & { accounts: Pick<SteamAccounts, 'all' | 'signedInId'>; log: AppLog };

/** Steam records there from now on. */
export async function saveRecordingFolder({ settings, diagnostics }: SaveNeeds, path: string, reason: string) {
  // Read before the write, or the report would name the new folder as the previous one.
  const { recordingPath: previous } = settings.getSettings();
  await settings.setSettings({ recordingPath: path });
  diagnostics('recording.path', 'ok', { path, previous, reason });
}

/** Another account may have signed in since: the folder with the newest recording is the one in use. */
export async function checkRecordingFolder({ settings, accounts, diagnostics, log }: Needs) {
  const { recordingPath: saved } = settings.getSettings();
  if (!saved) return;
  try {
    const signedInId = await accounts.signedInId();
    const signedIn = (await accounts.all()).find(({ id }) => id === signedInId);
    if (!signedIn || isSamePath(signedIn.path, saved)) return;
    // A tie keeps the saved folder: two empty folders give 0 > 0, which is false.
    if ((await newestEnd(signedIn.path)) > (await newestEnd(saved))) {
      await saveRecordingFolder({ settings, diagnostics }, signedIn.path, 'signed-in');
      return;
    }
    const note = "saved folder differs from the signed-in account's, kept it (newer recordings)";
    diagnostics('recording.path', 'ok', { path: saved, note });
  } catch (error) {
    log.warn('Recording folder check at startup failed:', error);
  }
}

/**
 * 0 stands for a folder without recordings; without it, `Math.max` of nothing would be -Infinity.
 */
const newestEnd = async (root: string) =>
  Math.max(0, ...(await listRecordingClips(root)).map(({ coverEndS }) => coverEndS));

/*
 * Joins the one settings model to the main process, usage capture and React. Components read
 * through the hooks and write through saveSettings; each change in the model notifies the hooks.
 */
import { useSyncExternalStore } from 'react';
import type { Settings } from '../../shared/records/settings.ts';
import { client } from '../app/rpc/procedures.ts';
import { usage } from '../usage/usage.ts';
import { type SettingsKey, SettingsModel } from './settings-model.ts';

export const settingsModel = new SettingsModel({
  save: (changes) => client.settings.save.mutate(changes),
  setStartupBehavior: (on) => client.app.setStartupBehavior.mutate(on),
  onSaved: (keys) => usage.capture('SETTINGS_CHANGED', { keys }),
});

/** One setting; undefined when it was never set. */
export const useSetting = <Key extends SettingsKey>(key: Key): Settings[Key] =>
  useSyncExternalStore(settingsModel.subscribe, () => settingsModel.settings()[key]);

export const saveSettings = (changes: Settings) => settingsModel.save(changes);

/** What went wrong with the last change of one of these settings. */
export function useSaveError(...keys: SettingsKey[]) {
  // Subscribes to the whole error and filters afterwards, so the snapshot stays the same object
  // until the model sets another.
  const error = useSyncExternalStore(settingsModel.subscribe, settingsModel.saveError);
  return error?.keys.some((key) => keys.includes(key)) ? error : undefined;
}

import { expect, test, vi } from 'vitest';
import { type SaveResult, SettingsModel } from './settings-model.ts';

/**
 * The received record is the base that a refused change falls back to.
 */
function start(save: (changes: object) => Promise<SaveResult>, setStartupBehavior = async () => {}) {
  const onSaved = vi.fn();
  const model = new SettingsModel({ save, setStartupBehavior, onSaved });
  model.receive({ themeMode: 'dark', themePreset: 'fathom' });
  return { model, onSaved };
}

test('a change shows at once, and stays while the new record is on its way', async () => {
  const { model, onSaved } = start(async () => ({ success: true }));
  // Not awaited yet, so the next check sees the change before the save has answered.
  const saved = model.save({ themeMode: 'light' });
  expect(model.settings()).toEqual({ themeMode: 'light', themePreset: 'fathom' });
  await saved;
  expect(model.settings().themeMode).toBe('light');
  expect(onSaved).toHaveBeenCalledExactlyOnceWith(['themeMode']);
});

test.each([
  { name: 'refused', save: async () => ({ success: false, error: 'Disk full.' }) as const, message: 'Disk full.' },
  {
    name: 'refused without a word',
    save: async () => ({ success: false }) as const,
    message: 'Try again in a moment.',
  },
  {
    name: 'broken off',
    // A rejected save gets the general message, whereas a refusal keeps its own words if it has
    // some.
    save: () => Promise.reject(new Error('The connection was lost')),
    message: "Couldn't save that. Try again in a moment.",
  },
])('a $name change is gone again, another one under way stays', async ({ save, message }) => {
  // The first save gets the answer under test and the second never settles, so its change is still
  // unsaved when the first is taken back.
  const answers = [save, () => new Promise<SaveResult>(() => {})];
  const { model, onSaved } = start(() => answers.shift()!());
  const saved = model.save({ themeMode: 'light' });
  void model.save({ themePreset: 'admiralty' });
  expect((await saved).success).toBe(false);
  expect(model.settings()).toEqual({ themeMode: 'dark', themePreset: 'admiralty' });
  expect(model.saveError()).toMatchObject({ keys: ['themeMode'], message });
  expect(onSaved).not.toHaveBeenCalled();
});

test('a system that refuses to start the app leaves the setting saved and says so, until it takes', async () => {
  // Only the first call is denied; later ones succeed.
  const setStartup = vi.fn().mockRejectedValueOnce(new Error('denied')).mockResolvedValue(undefined);
  const { model } = start(async () => ({ success: true }), setStartup);
  await model.save({ startOnStartup: true });
  expect(model.settings().startOnStartup).toBe(true);
  const error = { keys: ['startOnStartup'], rawError: 'denied' };
  expect(model.saveError()).toMatchObject(error);
  // Saving another key leaves the error alone, since only a save that shares a key with it clears
  // it.
  await model.save({ themeMode: 'light' });
  expect(model.saveError()).toMatchObject(error);
  await model.save({ startOnStartup: true });
  expect(model.saveError()).toBeUndefined();
});

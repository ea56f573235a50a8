import type { Settings } from '../../../shared/records/settings.ts';
import type { AppEvents } from '../../app-events.ts';
import type { AppLog } from '../logging/app-log.ts';
import { makeClientId, thisMachine } from './client-id.ts';
import { type FoundSecret, secretsOfKey, separateSecrets } from './secret-places.ts';
import { SecretStore, type Vault } from './secret-store.ts';
import { StoredRecord } from './stored-record.ts';
import { usableSettings } from './usable-settings.ts';

/** `success` false means that nothing was stored; `error` is for the user. */
export type SaveOutcome = { success: true } | { success: false; error: string };

type Needs = {
  record: StoredRecord<Settings>;
  secrets: SecretStore;
  appEvents: AppEvents;
  log: AppLog;
};

/**
 * The one settings record. A change is visible at once, so reading a list and setting it again
 * without waiting in between loses nobody's change.
 */
export class SettingsStore {
  private announced: Settings;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
    this.announced = needs.record.get();
  }

  /** Brings back a lost file and moves the secrets of older versions out of it. Needs the shell's vault. */
  async start() {
    const { record } = this.needs;
    const { secrets } = separateSecrets(record.get());
    if (record.source !== 'backup' && secrets.length === 0) return;
    await this.save(secrets, (settings) => separateSecrets(settings).plain);
  }

  async stop() {
    await this.needs.record.settled();
  }

  getSettings(): Settings {
    return this.needs.record.get();
  }

  /** Replaces the given keys whole. Secrets among them go to the secret store. */
  setSettings(changes: Settings): Promise<SaveOutcome> {
    const { plain, secrets } = separateSecrets(changes);
    return this.save(secrets, (settings) => ({ ...settings, ...plain }));
  }

  /** Forgets a key and the secrets that belong to it, such as an account's. */
  removeKey(key: string): Promise<SaveOutcome> {
    const secrets = secretsOfKey(key).map((name) => ({ name, value: '', encrypted: false }));
    return this.save(secrets, ({ [key as keyof Settings]: _removed, ...rest }) => rest);
  }

  /** Names this install to the online services. Made once: a slow start or a renamed PC must not change it. */
  async getClientId(readMachineSeed: () => Promise<string | undefined>): Promise<string> {
    const { clientId } = this.getSettings();
    if (clientId) return clientId;
    const made = makeClientId(thisMachine(), await readMachineSeed());
    await this.setSettings({ clientId: made });
    return made;
  }

  private async save(secrets: FoundSecret[], change: (settings: Settings) => Settings): Promise<SaveOutcome> {
    const { record, log } = this.needs;
    try {
      // Secrets first: a crash in between leaves one in two places, never in none.
      if (secrets.length > 0) await Promise.all(secrets.map((secret) => this.keep(secret)));
      await record.change(change);
      return { success: true };
    } catch (error) {
      log.error('Could not save settings:', error);
      return { success: false, error: "Tolvanex couldn't write its settings. Check that the disk isn't full." };
    } finally {
      this.announce();
    }
  }

  private keep({ name, value, encrypted }: FoundSecret) {
    const { secrets } = this.needs;
    if (!value) return secrets.remove(name);
    return encrypted ? secrets.setEncrypted(name, value) : secrets.set(name, value);
  }

  /** Changes that were written together are announced once. */
  private announce() {
    const settings = this.getSettings();
    if (settings === this.announced) return;
    this.announced = settings;
    this.needs.appEvents.emit('settingsUpdated', settings);
  }
}

type SettingsNeeds = Pick<Needs, 'appEvents' | 'log'> & {
  paths: { settingsFile: string; secretsFile: string };
  vault: Vault;
};

/** The store with its files and its secrets. Settings can be read at once; `start` needs the vault. */
export function openSettings({ paths, vault, appEvents, log }: SettingsNeeds) {
  const secrets = new SecretStore({ record: new StoredRecord({ path: paths.secretsFile, log }), vault, log });
  const record = new StoredRecord<Settings>({
    path: paths.settingsFile,
    log,
    neverWritten: ['keptDemosCapGB'],
    usable: usableSettings,
  });
  return { settings: new SettingsStore({ record, secrets, appEvents, log }), secrets };
}

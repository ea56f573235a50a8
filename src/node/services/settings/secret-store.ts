import type { SecretName } from './secret-places.ts';
import type { StoredRecord } from './stored-record.ts';

/** The system's encryption for this user. */
export type Vault = {
  available(): boolean;
  encrypt(text: string): Buffer;
  decrypt(secret: Buffer): string;
};

type Needs = {
  /** Encrypted values in base64. */
  record: StoredRecord<Partial<Record<SecretName, string>>>;
  vault: Vault;
  log: { warn(message: string, ...details: unknown[]): void };
};

/** Tokens, codes and keys, encrypted by the system. Where it offers no encryption they last until the app ends. */
export class SecretStore {
  private readonly untilExit = new Map<SecretName, string>();
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  get(name: SecretName): string | undefined {
    const { record, vault, log } = this.needs;
    const encrypted = record.get()[name];
    if (this.untilExit.has(name) || !encrypted) return this.untilExit.get(name);
    try {
      return vault.decrypt(Buffer.from(encrypted, 'base64'));
    } catch (error) {
      // The profile came from another PC or user: signing in again replaces it.
      log.warn(`The kept ${name} can't be decrypted:`, error);
      return undefined;
    }
  }

  async set(name: SecretName, value: string) {
    const { vault } = this.needs;
    if (!vault.available()) this.untilExit.set(name, value);
    else await this.setEncrypted(name, vault.encrypt(value).toString('base64'));
  }

  async setEncrypted(name: SecretName, encrypted: string) {
    this.untilExit.delete(name);
    await this.needs.record.change((secrets) => ({ ...secrets, [name]: encrypted }));
  }

  async remove(...names: SecretName[]) {
    const { record } = this.needs;
    for (const name of names) this.untilExit.delete(name);
    if (!names.some((name) => name in record.get())) return;
    await record.change((secrets) => {
      const rest = { ...secrets };
      for (const name of names) delete rest[name];
      return rest;
    });
  }
}

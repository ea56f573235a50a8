import { randomBytes, randomUUID } from 'node:crypto';
import { z } from 'zod';
import { readJson, updateJsonLocked } from '../storage/files/update-json.ts';
import type { Vault } from './secret-store.ts';

/** This install's own name and password at the online services. */
export type InstallCredentials = { installId: string; clientSecret: string };

type Needs = {
  path: string;
  vault: Vault;
  log: { warn(message: string, ...details: unknown[]): void };
};

const secretPattern = /^[\w-]{32,128}$/;

const stored = z.object({
  installId: z.uuid(),
  /** Encrypted, in base64. */
  enc: z.string().optional(),
  /** From a time when the system offered no encryption. */
  plain: z.string().optional(),
});

const keep = ({ path, vault }: Needs, { installId, clientSecret }: InstallCredentials) =>
  updateJsonLocked(path, () => ({ installId, enc: vault.encrypt(clientSecret).toString('base64') }));

/**
 * Reads the credentials, or makes them at the first start. A file that can't be used is left alone and gives
 * nothing: new credentials would cut the user off from their team.
 */
export async function loadInstallCredentials(needs: Needs): Promise<InstallCredentials | undefined> {
  const { path, vault, log } = needs;
  try {
    const file = await readJson(path);
    if (file === null) {
      if (!vault.available()) return undefined;
      const made = { installId: randomUUID(), clientSecret: randomBytes(32).toString('base64url') };
      await keep(needs, made);
      return made;
    }
    const { installId, enc, plain } = stored.parse(file);
    const clientSecret = enc ? vault.decrypt(Buffer.from(enc, 'base64')) : plain;
    if (!clientSecret || !secretPattern.test(clientSecret)) throw new Error('the secret has a wrong form');
    if (!enc && vault.available()) await keep(needs, { installId, clientSecret });
    return { installId, clientSecret };
  } catch (error) {
    log.warn('The install credentials are not usable:', error);
    return undefined;
  }
}

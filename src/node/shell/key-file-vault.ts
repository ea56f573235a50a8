/*
 * Encrypts texts with AES-256-GCM under one random key, kept in a file in the profile folder. The
 * key is read or made when the vault is created, and both directions then share it in memory.
 */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { SecretVault } from './desktop-shell.ts';

const ivBytes = 12;
const tagBytes = 16;

/** Encrypts with a key file that only this user can read: weaker than the system's own storage. */
export function keyFileVault(profile: string): SecretVault {
  const key = readKey(join(profile, 'secret.key'));
  return {
    available: () => true,
    encrypt(text) {
      const iv = randomBytes(ivBytes);
      const cipher = createCipheriv('aes-256-gcm', key, iv);
      const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
      // 12 bytes of nonce, 16 of tag, then the text: 5 ASCII letters become 33 bytes. `decrypt`
      // cuts at the same places.
      return Buffer.concat([iv, cipher.getAuthTag(), body]);
    },
    decrypt(secret) {
      const decipher = createDecipheriv('aes-256-gcm', key, secret.subarray(0, ivBytes));
      decipher.setAuthTag(secret.subarray(ivBytes, ivBytes + tagBytes));
      // `final` throws when the tag doesn't fit, as after a change to the secret or the key.
      return decipher.update(secret.subarray(ivBytes + tagBytes), undefined, 'utf8') + decipher.final('utf8');
    },
  };
}

function readKey(file: string) {
  try {
    const key = readFileSync(file);
    if (key.length === 32) return key;
  } catch (error) {
    // A key that exists but can't be read must not be overwritten: older secrets would be lost.
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
  }
  mkdirSync(join(file, '..'), { recursive: true });
  const key = randomBytes(32);
  writeFileSync(file, key, { mode: 0o600, flush: true });
  return key;
}

/*
 * Checks when install credentials are made, read, encrypted or refused. `setUp` gives each test
 * its own folder, with or without a file in it, and a vault that can be switched off. `load` runs
 * the real code, and `read` shows what then lies on the disk.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { loadInstallCredentials } from './install-credentials.ts';

const installId = '0f8fad5b-d9cb-469f-a165-70867728950e';
/**
 * As long as a made secret: 32 random bytes give 43 characters in base64url.
 */
const plain = 'p'.repeat(43);

function setUp(content?: string, available = true) {
  const folder = mkdtempSync(join(tmpdir(), 'tolvanex-install-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const path = join(folder, 'install.json');
  if (content !== undefined) writeFileSync(path, content);
  const vault = {
    available: () => available,
    // Hex is no encryption, but it can be turned back and doesn't contain the original text, which
    // is what the checks on the file rely on.
    encrypt: (text: string) => Buffer.from(Buffer.from(text).toString('hex')),
    decrypt: (secret: Buffer) => Buffer.from(secret.toString(), 'hex').toString(),
  };
  const load = () => loadInstallCredentials({ path, vault, log: { warn() {} } });
  return { load, read: () => readFileSync(path, 'utf8') };
}

test('credentials are made once and never lie in the clear', async () => {
  const { load, read } = setUp();
  const made = await load();
  expect(await load()).toEqual(made);
  expect(read()).not.toContain(made!.clientSecret);
});

test('a secret kept in the clear is read, and encrypted as soon as that is possible', async () => {
  const content = JSON.stringify({ installId, plain });
  expect(await setUp(content, false).load()).toEqual({ installId, clientSecret: plain });
  const { load, read } = setUp(content);
  // This load rewrites the file with the encrypted form only, so the next one has to decrypt.
  await load();
  expect(read()).not.toContain(plain);
  expect(await load()).toEqual({ installId, clientSecret: plain });
});

test.each([
  { name: 'a damaged file', content: '{"installId"' },
  { name: 'a wrong id', content: JSON.stringify({ installId: 'x', plain }) },
  { name: 'a wrong secret', content: JSON.stringify({ installId, plain: 'a b' }) },
  { name: 'no encryption at the first start', content: undefined },
])('$name gives nothing and changes nothing', async ({ content }) => {
  // With content the vault works, so the refusal is due to the content. Without a file the vault
  // is off, and nothing may be made.
  const { load, read } = setUp(content, content !== undefined);
  expect(await load()).toBeUndefined();
  if (content) expect(read()).toBe(content);
  else expect(read).toThrow('ENOENT');
});

/*
 * Checks how the client id is put together, what happens when the user can't be read, and how the
 * registry's answer becomes a seed. The user reader, the platform and the program runner are
 * passed in, so the seed tests need neither Windows nor `reg.exe`.
 */
import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { makeClientId, readMachineSeed, thisMachine } from './client-id.ts';

const machine = { host: 'pc', user: 'me', platform: 'win32', architecture: 'x64', home: 'C:\\Users\\me' };

test('the id hashes the machine, and the seed too when there is one', () => {
  // The id holds 32 of the hash's 64 hex digits, in groups of 8, 4, 4, 4 and 12.
  const digest = (text: string) => createHash('sha256').update(text).digest('hex').slice(0, 32);
  const plain = makeClientId(machine);
  expect(plain).toMatch(/^[\da-f]{8}-[\da-f]{4}-[\da-f]{4}-[\da-f]{4}-[\da-f]{12}$/);
  expect(plain.replaceAll('-', '')).toBe(digest('pc|me|win32|x64|C:\\Users\\me'));
  expect(makeClientId(machine, 'seed').replaceAll('-', '')).toBe(digest('pc|me|win32|x64|C:\\Users\\me|seed'));
});

test('a user without an entry in the system still has a machine', () => {
  const unknown = () => {
    throw new Error('uv_os_get_passwd returned ENOENT');
  };
  expect(thisMachine(unknown)).toEqual({ ...thisMachine(), user: process.env.USERNAME ?? process.env.USER ?? '' });
});

const registry = (guid: string) => `\r\nHKEY_LOCAL_MACHINE\\...\r\n    MachineGuid    REG_SZ    ${guid}\r\n`;
/**
 * Mixed case: the search has to ignore case to find it.
 */
const guid = '0f8fad5b-D9CB-469f-a165-70867728950e';

test.each([
  { name: 'an id', output: registry(guid), seed: /^[\da-f]{64}$/, said: [] },
  { name: 'none', output: 'ERROR', seed: undefined, said: ['machine id: no seed for the client id'] },
  { name: 'no program', output: null, seed: undefined, said: ['machine id: no seed for the client id (spawn failed)'] },
])('machine seed from $name', async ({ output, seed, said }) => {
  const lines: string[] = [];
  const log = { info: (line: string) => lines.push(line) };
  // Null makes the run reject with an error that has no numeric `code`, so it counts as a program
  // that didn't start, not as one that found nothing.
  const run = () => (output === null ? Promise.reject(new Error('ENOENT')) : Promise.resolve(output));
  const result = await readMachineSeed(log, 'win32', run);
  if (seed) expect(result).toMatch(seed);
  else expect(result).toBeUndefined();
  expect(lines).toEqual(said);
  expect(await readMachineSeed(log, 'linux', run)).toBeUndefined();
});

/*
 * Runs the settings store and its secret store on real files, in a temporary folder made anew for
 * each test. `startStore` stands for one start of the app, so calling it again on the same folder
 * shows what survives a restart. The tests follow changes through merging, writing and announcing,
 * then cover damaged files, unusable values, failed writes and secrets that leave the settings.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Settings } from '../../../shared/records/settings.ts';
import { createAppEvents } from '../../app-events.ts';
import { openSettings } from './settings-store.ts';

let folder: string;
let path: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'tolvanex-settings-'));
  path = join(folder, 'settings.json');
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const log = { debug() {}, info() {}, warn() {}, error() {} };
/**
 * Flipping all bits twice gives the original back, so the same function serves to encrypt and to
 * decrypt.
 */
const flip = (text: Buffer) => text.map((byte) => byte ^ 255);
const vault = {
  available: () => true,
  encrypt: (text: string) => Buffer.from(flip(Buffer.from(text))),
  decrypt: (secret: Buffer) => Buffer.from(flip(secret)).toString(),
};

async function startStore(vaultThere = true) {
  const appEvents = createAppEvents();
  const announced: Settings[] = [];
  // Listens before `start`, so that a change made by the start itself would be collected too.
  appEvents.on('settingsUpdated', (settings) => announced.push(settings));
  const { settings: store, secrets } = openSettings({
    paths: { settingsFile: path, secretsFile: join(folder, 'secrets.json') },
    vault: { ...vault, available: () => vaultThere },
    appEvents,
    log,
  });
  await store.start();
  return { store, secrets, announced };
}

const onDisk = (file = path) => JSON.parse(readFileSync(file, 'utf8')) as Settings;
/**
 * Takes in the copies and the secrets file as well, for checks that a text is kept somewhere or
 * nowhere.
 */
const everyFile = () =>
  readdirSync(folder)
    .map((name) => readFileSync(join(folder, name), 'utf8'))
    .join('\n');

test('changes merge, are announced, and are there after the next start', async () => {
  const { store, announced } = await startStore();
  await store.setSettings({ startOnStartup: true, outputPath: 'a' });
  await store.setSettings({ outputPath: 'b', keptDemosCapGB: 7 });
  await store.removeKey('startOnStartup');
  expect(announced).toEqual([
    { startOnStartup: true, outputPath: 'a' },
    { startOnStartup: true, outputPath: 'b', keptDemosCapGB: 7 },
    { outputPath: 'b', keptDemosCapGB: 7 },
  ]);
  // `keptDemosCapGB` is on the list of keys that are never written: it was announced above, but is
  // gone after a restart.
  expect((await startStore()).store.getSettings()).toEqual({ outputPath: 'b' });
});

test('lists that are read and set again at the same time keep every change', async () => {
  const { store, announced } = await startStore();
  // Reading and setting happen without an await in between. With no secrets to store, `save` also
  // reaches the record's change without waiting, so each call sees the entries of the calls before
  // it.
  const add = (video: string) =>
    store.setSettings({ protectedVideos: [...(store.getSettings().protectedVideos ?? []), video] });
  const names = Array.from({ length: 20 }, (_, i) => `${i}`);
  await Promise.all(names.map(add));
  expect(onDisk().protectedVideos).toEqual(names);
  // Twenty changes, but at most three announcements: `announce` compares the record by identity
  // and skips one it has already told.
  expect(announced.length).toBeLessThan(4);
});

test.each([
  { name: 'cut off', damage: () => truncateSync(path, 10) },
  { name: 'blank', damage: () => writeFileSync(path, ' \n') },
  { name: 'no record', damage: () => writeFileSync(path, '[]') },
  { name: 'gone', damage: () => rmSync(path) },
])('a settings file that is $name comes back from its copy', async ({ damage }) => {
  await (await startStore()).store.setSettings({ outputPath: 'a' });
  damage();
  expect((await startStore()).store.getSettings()).toEqual({ outputPath: 'a' });
  // The start itself writes the file again, because the record came from its copy. No further
  // change is needed.
  expect(onDisk()).toEqual({ outputPath: 'a' });
});

test('with both files damaged, both are kept beside the new ones', async () => {
  writeFileSync(path, '{"outputPath":"a"');
  writeFileSync(`${path}.bak`, '{"outputPath":"b"');
  const { store } = await startStore();
  expect(store.getSettings()).toEqual({});
  // Opening and starting leave the damaged file as it was. Only the first change below writes a
  // new one.
  expect(readFileSync(path, 'utf8')).toBe('{"outputPath":"a"');
  await store.setSettings({ startOnStartup: true });
  expect(onDisk()).toEqual({ startOnStartup: true });
  expect(everyFile()).toContain('{"outputPath":"a"');
  expect(everyFile()).toContain('{"outputPath":"b"');
});

test('values that make no sense are left out, and stay in the old file', async () => {
  const match = { id: 1, text: 'Mirage', droppable: false, data: { path: '/library/a.mkv' } };
  const edited = {
    startOnStartup: true,
    outputPath: 5,
    recordingPath: null,
    videoTree: [null, match, { ...match, data: {} }],
    protectedVideos: ['/library/a.mkv', {}],
    demoJobs: 'none',
  };
  writeFileSync(path, JSON.stringify(edited));
  const { store } = await startStore();
  // A single value of the wrong type goes as a whole, as `outputPath` and `demoJobs` do. A list
  // loses just its bad entries: `videoTree` keeps one of three, `protectedVideos` one of two.
  const usable = { startOnStartup: true, videoTree: [match], protectedVideos: ['/library/a.mkv'] };
  expect(store.getSettings()).toEqual(usable);
  await store.setSettings({ minimizeToTray: false });
  expect(onDisk()).toEqual({ ...usable, minimizeToTray: false });
  // The old text must survive the write word for word, in whichever file it is kept.
  expect(everyFile()).toContain(JSON.stringify(edited));
});

test('demo jobs of an old version, which had no id, go on', async () => {
  const job = {
    videoPath: '/library/a.mkv',
    source: 'manual',
    sourceMatchId: 'local-a',
    stage: 'parse',
    enqueuedAt: 1,
  };
  writeFileSync(path, JSON.stringify({ demoJobs: [job] }));
  const { store } = await startStore();
  // The job passes the check unchanged: it is neither dropped nor given an id.
  expect(store.getSettings().demoJobs).toEqual([job]);
});

test('a change that could not be written is taken back, later ones stay', async () => {
  const { store, announced } = await startStore();
  await store.setSettings({ outputPath: 'a' });
  // JSON can't hold a BigInt, so turning the record into text throws and the write fails without a
  // real disk fault. The cast gets the value past the type check.
  const failing = store.setSettings({ outputPath: 'b', keybinds: { loop: 1n as never } });
  // A failed write comes back as an outcome. The promise doesn't reject.
  expect(await failing).toEqual({ success: false, error: expect.stringContaining("couldn't write") });
  expect(store.getSettings()).toEqual({ outputPath: 'a' });
  // This would fail as well if the BigInt were still in the record.
  expect(await store.setSettings({ startOnStartup: true })).toEqual({ success: true });
  expect(onDisk()).toEqual({ outputPath: 'a', startOnStartup: true });
  // One for each change that was stored. After the failed one the record is again the one already
  // announced.
  expect(announced).toHaveLength(2);
});

/**
 * One secret is already encrypted, the others lie in the clear. Their values all end in "-1" and
 * nothing else here does, so a single search finds any that is left readable.
 */
const oldSettings = {
  leetify: { token: 'leet-1', steam64Id: '7' },
  youtube: { refreshToken: 'refresh-1', accessToken: 'access-1', userName: 'me' },
  steamAuth: { refreshTokenEnc: vault.encrypt('steam-1').toString('base64'), accountName: 'me' },
  openRouterApiKey: 'router-1',
};

test('secrets of older settings move to the secret store and leave no copy', async () => {
  writeFileSync(path, JSON.stringify(oldSettings));
  const { store, secrets } = await startStore();
  expect(store.getSettings()).toEqual({
    leetify: { steam64Id: '7' },
    youtube: { userName: 'me' },
    steamAuth: { accountName: 'me' },
  });
  const names = ['leetify.token', 'youtube.refreshToken', 'steamAuth.refreshToken', 'openRouterApiKey'] as const;
  const values = ['leet-1', 'refresh-1', 'steam-1', 'router-1'];
  expect(names.map((name) => secrets.get(name))).toEqual(values);
  expect(everyFile()).not.toMatch(/-1/);

  // A second start has only the files to read from, so the secrets must have been written.
  const { store: nextStore, secrets: nextSecrets } = await startStore();
  expect(names.map((name) => nextSecrets.get(name))).toEqual(values);
  await nextStore.removeKey('leetify');
  // An empty value asks for the secret's removal. The key before it went with its whole account,
  // and the secrets of the other two accounts stay.
  await nextStore.setSettings({ openRouterApiKey: '' } as Settings);
  expect(names.map((name) => nextSecrets.get(name))).toEqual([undefined, 'refresh-1', 'steam-1', undefined]);
  expect(nextStore.getSettings()).not.toHaveProperty('leetify');
});

test('where the system offers no encryption, a secret lasts until the app ends', async () => {
  const { secrets } = await startStore(false);
  await secrets.set('leetify.token', 'leet-1');
  expect(secrets.get('leetify.token')).toBe('leet-1');
  // The new start has its own empty memory, and without encryption nothing was written to the
  // secrets file.
  expect((await startStore(false)).secrets.get('leetify.token')).toBeUndefined();
});

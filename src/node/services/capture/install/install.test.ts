/*
 * These tests run the real Steam and game setup code against a pretend PC, a folder tree with its
 * own Steam and CS2 that is made anew for each test. `setUp` opens the Steam install over settings
 * kept in memory and collects the diagnostics in a list, so a test can check both an answer and
 * how it was reported. From there they follow the game folder, the config written into it, the
 * port, the recording folders and the registry reading. Where work starts from an event and isn't
 * awaited, they poll for the result.
 */
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { createPretendPc, type PretendPc } from '../../../../../test/pretend/pretend-pc.ts';
import { steamId64 } from '../../../../../test/pretend/steam-folder.ts';
import type { Settings } from '../../../../shared/records/settings.ts';
import { createAppEvents } from '../../../app-events.ts';
import { GameLink } from '../listener/game-link.ts';
import { checkRecordingFolder } from './check-recording-folder.ts';
import { normalizeGamePath } from './find-game.ts';
import { GameConfig } from './game-config.ts';
import { GameSetup } from './game-setup.ts';
import { createReadRegistry } from './registry.ts';
import { openSteamInstall } from './steam-install.ts';

const assets = join(import.meta.dirname, '../../../../../assets');

let pc: PretendPc;
// The variables are stubbed before the test body runs, so code that looks for Steam through the
// environment meets the pretend PC. Cleaning up is registered here too, so it also runs after a
// failed test.
beforeEach(async () => {
  pc = await createPretendPc();
  for (const [name, value] of Object.entries(pc.env)) vi.stubEnv(name, value);
  onTestFinished(async () => {
    vi.unstubAllEnvs();
    await pc.remove();
  });
});

function setUp(saved: Settings = {}) {
  const appEvents = createAppEvents();
  const settings = {
    getSettings: () => saved,
    // Changes are merged one level deep, and `saved` is replaced before the event goes out: a
    // listener that calls `getSettings` sees the same values as it was handed.
    async setSettings(changes: Settings) {
      saved = { ...saved, ...changes };
      appEvents.emit('settingsUpdated', saved);
    },
  };
  // One tuple per report: its name, its outcome and its details. The order is kept, so
  // `entries[0]` is the first report and `entries.at(-1)` the latest.
  const entries: [string, string, Record<string, unknown>?][] = [];
  const diagnostics = (...entry: (typeof entries)[number]) => void entries.push(entry);
  const steam = openSteamInstall({ settings, diagnostics });
  return { ...steam, appEvents, settings, entries, diagnostics };
}

test('CS2 is found in the library that has it', async () => {
  const { install, entries } = setUp();
  expect(await install.gameFolder()).toBe(pc.game.folder);
  expect(entries.at(-1)).toEqual(['cs2.path', 'ok', { via: 'library_scan', path: pc.game.folder }]);
});

test('whatever a user names of CS2 leads to its folder', async () => {
  const { folder } = pc.game;
  // Three levels up from the game's folder, past `steamapps/common`, lies the library.
  const library = join(folder, '../../..');
  const program = join(folder, 'game/bin/win64/cs2.exe');
  // The quoted program with spaces around it stands for a path pasted from elsewhere; the others
  // lie inside the game's folder or above it. The second argument of `expect` names the path that
  // failed.
  for (const given of [folder, program, ` "${program}" `, join(folder, 'game/csgo'), library, dirname(folder)]) {
    expect(await normalizeGamePath(given), given).toBe(folder);
  }
  // The pretend game lies in another library than Steam's own folder, so that folder leads to no
  // game.
  expect(await normalizeGamePath(pc.steamFolder)).toBeUndefined();
});

test('a saved path that is wrong is told, and the search goes on', async () => {
  const { install, entries } = setUp({ cs2Location: '/nowhere' });
  expect(await install.gameFolder()).toBe(pc.game.folder);
  expect(entries[0]).toEqual(['cs2.path', 'warn', expect.objectContaining({ reason: 'saved_path_invalid' })]);
  rmSync(pc.game.folder, { recursive: true });
  // The first answer named a folder that has just been deleted. Forgetting comes before the second
  // question, so that it is settled by a new search.
  install.forgetPaths();
  expect(await install.gameFolder()).toBeNull();
  expect(entries.at(-1)).toEqual(['cs2.path', 'failed', expect.objectContaining({ reason: 'not_in_any_library' })]);
});

test('the game config follows the port, and is written only when it changes', async () => {
  const { diagnostics } = setUp();
  // The first asset folder doesn't exist, so the copy succeeds only if the search goes on to the
  // second.
  const config = new GameConfig({ assetFolders: ['/nowhere', assets], packaged: false, diagnostics });
  const { folder, configFile } = pc.game;
  rmSync(configFile);
  expect(await config.ensure(folder)).toMatchObject({ action: 'copied' });
  expect(await config.configuredPort(folder)).toBe(59_889);
  const { mtimeMs } = statSync(configFile);
  expect(await config.ensure(folder)).toMatchObject({ action: 'unchanged' });
  // An equal modification time shows that the file was left alone, not rewritten with the same
  // content.
  expect(statSync(configFile).mtimeMs).toBe(mtimeMs);
  expect(await config.ensure(folder, 4242)).toMatchObject({ action: 'updated' });
  expect(readFileSync(configFile, 'utf8')).toContain('"uri" "http://127.0.0.1:4242"');
  // Without a port `ensure` keeps the one that is installed: the file stays at 4242 and doesn't go
  // back to 59889.
  expect(await config.ensure(folder)).toMatchObject({ action: 'unchanged' });
});

test('what is wrong with the config is said in words', async () => {
  const { diagnostics } = setUp();
  const { folder, configFile } = pc.game;
  const without = new GameConfig({ assetFolders: ['/nowhere'], packaged: true, diagnostics });
  expect(await without.ensure(folder)).toMatchObject({ reason: 'source_config_missing', action: 'failed' });
  const config = new GameConfig({ assetFolders: [assets], packaged: true, diagnostics });
  rmSync(configFile);
  // A folder takes the config's name, and the file in it keeps it from being empty, so it can't
  // simply be replaced by a file. That forces the write error.
  mkdirSync(configFile);
  writeFileSync(join(configFile, 'file'), '');
  expect(await config.ensure(folder)).toMatchObject({ reason: 'write_error' });
  rmSync(dirname(configFile), { recursive: true });
  expect(await config.ensure(folder)).toMatchObject({
    reason: 'cs2_cfg_dir_missing',
    error: "CS2's cfg folder isn't there yet. Open CS2 once, then retry.",
  });
});

test('the app listens where the installed config says, and sets up a game that is named later', async () => {
  const { install, settings, appEvents, diagnostics, entries } = setUp();
  const elsewhere = join(pc.folder, 'moved');
  // Moved out of its library, the game can't be found by a scan until a setting names its new
  // place.
  renameSync(pc.game.folder, elsewhere);
  const link = new GameLink({ uptimeMs: () => 0 });
  const setup = new GameSetup({
    appEvents,
    settings,
    install,
    config: new GameConfig({ assetFolders: [assets], packaged: false, diagnostics }),
    link,
    // Answers another port than the wanted one, as when that one is taken: 59889 becomes 59890,
    // and the installed config has to follow.
    listen: async (port) => port + 1,
    isGameRunning: async () => false,
    runningGamePath: async () => null,
    diagnostics,
    capture() {},
  });
  onTestFinished(() => setup.stop());
  await setup.start();
  expect(link.status()).toMatchObject({ port: 59_890, cs2Found: false, configOk: false });
  await expect(setup.verify()).rejects.toThrow("Couldn't find Counter-Strike 2");
  await settings.setSettings({ cs2Location: join(elsewhere, 'game/bin/win64/cs2.exe') });
  // `setSettings` emits its event and returns without waiting for what listeners start, so the
  // status is polled.
  await expect.poll(() => link.status()).toMatchObject({ port: 59_890, cs2Found: true, configOk: true });
  expect(readFileSync(join(elsewhere, 'game/csgo/cfg/gamestate_integration_tolvanex.cfg'), 'utf8')).toContain(
    ':59890"',
  );
  await setup.verify();
  expect(entries.at(-1)?.[2]).toMatchObject({ context: 'after_setup', port_match: true, restart_required: false });
});

test.each(['before the app', 'after it'])('a game that was opened %s tells where it is', async (opened) => {
  const { install, settings, appEvents, diagnostics } = setUp();
  const elsewhere = join(pc.folder, 'moved');
  renameSync(pc.game.folder, elsewhere);
  // In the second case the game is closed at the start and opens later. `isGameRunning` reads this
  // variable at each call, so the change below reaches the setup.
  let runs = opened === 'before the app';
  const setup = new GameSetup({
    appEvents,
    settings,
    install,
    config: new GameConfig({ assetFolders: [assets], packaged: false, diagnostics }),
    link: new GameLink({ uptimeMs: () => 0 }),
    listen: async (port) => port,
    isGameRunning: async () => runs,
    runningGamePath: async () => join(elsewhere, 'game/bin/win64/cs2.exe'),
    diagnostics,
    capture() {},
  });
  onTestFinished(() => setup.stop());
  await setup.start();
  // With the game closed nothing is saved, though `runningGamePath` would answer. With it open,
  // the path of the program is saved as the game's folder.
  expect(settings.getSettings()).toEqual(runs ? { cs2Location: elsewhere } : {});
  runs = true;
  await setup.gameRuns('cs2_launched');
  expect(settings.getSettings()).toEqual({ cs2Location: elsewhere });
  await expect.poll(() => existsSync(join(elsewhere, 'game/csgo/cfg/gamestate_integration_tolvanex.cfg'))).toBe(true);
});

/**
 * Zoë records, Bob has recording and the overlay switched off, and Eve has neither a mode nor a
 * path, which leads to the default folder under `userdata`.
 */
const [zoe, bob, eve] = [
  { id: 1000001, name: 'Zoë', recordMode: 1, recordPath: 'z' },
  { id: 7, name: 'Bob', recordMode: 0, recordPath: 'b', overlay: false },
  { id: 8, name: 'Eve', game: { recording: false } },
] as const;

test('Steam tells who plays on this PC, and where it records for each', async () => {
  pc.configureSteam({ accounts: [zoe, bob, eve], signedInId: bob.id });
  const { facts } = setUp({ recordingPath: 's' });
  const roots = async (steamId: string | null, allAccounts = false) =>
    (await facts.recordingRoots(steamId, { allAccounts })).map(({ root, source }) => `${source} ${root}`);
  // Zoë is the player and Bob is signed in, so both are listed, with the saved folder between
  // them.
  expect(await roots(steamId64(zoe))).toEqual(['player z', 'saved s', 'signed-in b']);
  // Without a player Bob stands in as the one signed in. He is listed as the player and not a
  // second time as `signed-in`.
  expect(await roots(null)).toEqual(['player b', 'saved s']);
  expect(await roots(null, true)).toEqual([
    'player b',
    'saved s',
    'other-account z',
    `other-account ${join(pc.steamFolder, 'userdata/8/gamerecordings')}`,
  ]);
  expect(await facts.playerAccount(steamId64(zoe))).toMatchObject({ name: 'Zoë', recordingEnabled: true });
  expect(await facts.playerAccount(null)).toMatchObject({
    recordingEnabled: false,
    recordMode: '0',
    overlayDisabled: true,
  });
  expect(await facts.playerAccount(steamId64(eve))).toMatchObject({ recordMode: null, cs2RecordingDisabled: true });
  expect(await facts.accountsOnPc()).toBe(3);
});

test('without Steam only the saved folder is left', async () => {
  vi.stubEnv('STEAM_PATH', '');
  const { facts } = setUp({ recordingPath: 's' });
  expect(await facts.recordingRoots(null, { allAccounts: true })).toEqual([
    { root: 's', source: 'saved', accountId: null },
  ]);
});

test.each([
  { newest: 'signed-in', expected: 'b' },
  { newest: 'saved', expected: 's' },
])('at the start the folder with the newest recording is used: $newest', async ({ newest, expected }) => {
  const [saved, other] = ['s', 'b'].map((name) => join(pc.folder, name)) as [string, string];
  pc.configureSteam({ accounts: [{ ...bob, recordPath: other }], signedInId: bob.id });
  // The saved folder has a clip of 18:00, the other one of 17:00 or 19:00. The other is always
  // written last, so the case that expects the saved folder shows that the order of writing
  // doesn't decide.
  for (const [root, hour] of [
    [saved, 18],
    [other, newest === 'saved' ? 17 : 19],
  ] as const) {
    const clip = join(root, `video/bg_730_20260131_${hour}0000`);
    mkdirSync(clip, { recursive: true });
    writeFileSync(join(clip, 'chunk-stream0-00001.m4s'), '');
  }
  const needs = setUp({ recordingPath: saved });
  await checkRecordingFolder({ ...needs, log: { debug() {}, info() {}, warn() {}, error() {} } });
  expect(needs.settings.getSettings().recordingPath).toBe(join(pc.folder, expected));
});

// Three ways in which letters get lost: a replacement character, question marks, and a similar
// plain letter. The last looks like a proper path, so the text alone can't reveal the loss.
test.each([
  ['D:\\Spiele f\u{FFFD}r mich', 'D:\\Spiele für mich'],
  ['D:\\????', 'D:\\Игры'],
  ['D:\\Lukasz', 'D:\\Łukasz'],
])('a path that the registry tool tells as %s is read whole', async (told, path) => {
  const asked: string[] = [];
  const read = createReadRegistry('win32', async (program, args) => {
    asked.push([program, ...args].join(' '));
    return program === 'reg.exe' ? `\r\n    SteamPath    REG_SZ    ${told}\r\n` : `${path}\r\n`;
  });
  // The check refuses the garbled text from `reg.exe`, which is what brings about the second call,
  // to PowerShell.
  expect(await read('HKCU\\Software\\Valve\\Steam', 'SteamPath', async (found) => found === path)).toBe(path);
  expect(asked[1]).toContain("-LiteralPath 'Registry::HKCU\\Software\\Valve\\Steam' -Name 'SteamPath'");
});

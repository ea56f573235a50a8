import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import type { Settings } from '../../src/shared/records/settings.ts';
import { PretendGame } from './game.ts';
import type { HeadlessApp } from './headless-app.ts';
import type { MatchScript } from './match-script.ts';
import { type SteamAccount, type SteamSetup, writeSteamFolder } from './steam-folder.ts';

/** The player whose games `MatchScript` tells. */
const zoe = { id: 1000001, name: 'Zoë', recordMode: 1 } satisfies SteamAccount;

/** A player's machine in one folder: Steam, the game, the user's home. Nothing of the real one shows through. */
export async function createPretendPc(setup: Partial<SteamSetup> = {}) {
  // Blanks, quotes and umlauts are everyday names: every test lives with them.
  const folder = join(mkdtempSync(join(tmpdir(), 'pretend-pc-')), "Zoë's PC");
  const steamFolder = join(folder, 'Steam');
  const library = join(folder, 'Steam Games');
  const home = join(folder, 'home');
  /** Where Steam records: `video` and `timelines` are in it. */
  const recordingRoot = join(folder, "Bob's rec");
  const temporary = join(folder, 'temp');
  for (const path of [home, recordingRoot, temporary]) mkdirSync(path, { recursive: true });

  const configureSteam = (change: Partial<SteamSetup>) =>
    writeSteamFolder(steamFolder, {
      accounts: [{ ...zoe, recordPath: recordingRoot }],
      signedInId: zoe.id,
      libraries: [steamFolder, library],
      ...change,
    });
  configureSteam(setup);
  const game = new PretendGame(join(library, 'steamapps/common/Counter-Strike Global Offensive'));
  await game.install();

  const profile = join(folder, 'profile');
  const writeSettings = (settings: Partial<Settings>) => {
    mkdirSync(profile, { recursive: true });
    writeFileSync(join(profile, 'settings.json'), JSON.stringify(settings));
  };
  writeSettings({ onboardingComplete: true });

  return {
    folder,
    steamFolder,
    recordingRoot,
    game,
    configureSteam,
    profile,
    /** What the app has to be started with to see this machine and no other. */
    env: {
      HOME: home,
      USERPROFILE: home,
      XDG_CONFIG_HOME: join(home, '.config'),
      // Each start clears it of what older ones have left.
      TMPDIR: temporary,
      TEMP: temporary,
      STEAM_PATH: steamFolder,
      TOLVANEX_GAME_PROCESS: game.processName,
    },
    /** The game posts a match: in real time, or at once, with the app's clock set to each post's time. */
    async play({ posts }: Pick<MatchScript, 'posts'>, app?: HeadlessApp) {
      for (const { atMs, payload } of posts) {
        if (app) await app.setClock(atMs);
        else await setTimeout(Math.max(0, atMs - Date.now()));
        await game.post(payload);
      }
    },
    /** Settings that the app finds at its next start, in place of those it had. */
    writeSettings,
    async remove() {
      await game.close();
      rmSync(join(folder, '..'), { recursive: true, force: true });
    },
  };
}

export type PretendPc = Awaited<ReturnType<typeof createPretendPc>>;

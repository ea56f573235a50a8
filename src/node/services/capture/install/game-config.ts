/*
 * Installs and inspects the config file through which CS2 learns where to post its state. The text
 * comes from a template shipped with the app, with just the port in its address replaced, and is
 * written only when it differs from what is installed. Expected failures come back as a result
 * with a sentence for the user, and diagnostics records both outcomes.
 */
import { access, constants, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { DiagnosticFields, Diagnostics } from '../../logging/diagnostics.ts';
import { isFolder } from '../../storage/files/is-there.ts';
import { writeFileSafely } from '../../storage/files/write-file.ts';
import { usualGamePort } from '../tuning.ts';

const fileName = 'gamestate_integration_tolvanex.cfg';

type Failure = 'source_config_missing' | 'cs2_cfg_dir_missing' | 'cs2_cfg_dir_not_writable' | 'write_error';

export type ConfigResult =
  | { action: 'copied' | 'updated' | 'unchanged'; configPath: string }
  | { action: 'failed'; configPath: string; reason: Failure; error: string };

/**
 * A Record over `Failure`, so a new reason doesn't compile until it has a sentence.
 */
const failureTexts: Record<Failure, string> = {
  cs2_cfg_dir_missing: "CS2's cfg folder isn't there yet. Open CS2 once, then retry.",
  cs2_cfg_dir_not_writable: "Tolvanex can't write to CS2's cfg folder. Run Tolvanex as administrator once, then retry.",
  source_config_missing: 'The CS2 config file is missing from this install. Reinstall Tolvanex, then retry.',
  write_error: "Couldn't write the CS2 config file. Close CS2 or check antivirus, then retry.",
};

const cfgFolder = (gamePath: string) => join(gamePath, 'game', 'csgo', 'cfg');
const configPathOf = (gamePath: string) => join(cfgFolder(gamePath), fileName);

/**
 * Group 1 is everything up to the colon before the port, group 2 the port's digits: for an address
 * with `host:3000`, group 1 ends in `host:` and group 2 is `3000`.
 */
const uriPort = /("uri"\s+"https?:\/\/[^"/]*?:)(\d+)/i;

type Needs = {
  /** Folders that may hold what ships with the app. */
  assetFolders: readonly string[];
  packaged: boolean;
  diagnostics: Diagnostics;
};

/** The file in CS2's folder that tells the game where to post its state. */
export class GameConfig {
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  /** The port that the game posts to, once there is a config. */
  async configuredPort(gamePath: string): Promise<number | undefined> {
    const text = await readText(configPathOf(gamePath));
    // Without a file or a match this is Number(undefined), which is NaN and fails the range check
    // below, as 0 and 70000 do. Each gives undefined, so the caller can fall back.
    const port = Number(uriPort.exec(text ?? '')?.[2]);
    return port > 0 && port < 65_536 ? port : undefined;
  }

  /** Installs the config, or brings it up to date. The game reads it only when it starts. */
  async ensure(gamePath: string, wantedPort?: number): Promise<ConfigResult> {
    const configPath = configPathOf(gamePath);
    const folder = cfgFolder(gamePath);
    // The port that the caller asks for wins, then the one already installed, so a game that has
    // read it isn't moved needlessly.
    const port = wantedPort ?? (await this.configuredPort(gamePath)) ?? usualGamePort;
    const template = await this.template();
    const fail = (reason: Failure, fields: DiagnosticFields = {}): ConfigResult => {
      const { packaged, assetFolders, diagnostics } = this.needs;
      const paths = { cs2_path: gamePath, config_path: configPath, source_path: assetFolders[0] };
      diagnostics('gsi.config', 'failed', { reason, ...paths, packaged, ...fields });
      return { action: 'failed', configPath, reason, error: failureTexts[reason] };
    };
    if (template === undefined) return fail('source_config_missing');
    if (!(await isFolder(folder))) return fail('cs2_cfg_dir_missing', { cfg_dir: folder });
    if (!(await isWritable(folder))) return fail('cs2_cfg_dir_not_writable', { cfg_dir: folder });

    // `$1` stands right before the digits: with port 3001 the replacement is `$13001`. It reads as
    // group 1 plus 3001 only because the pattern has fewer than ten groups.
    const text = template.replace(uriPort, `$1${port}`);
    const installed = await readText(configPath);
    // An installed file with the same text isn't touched, and 'unchanged' tells the caller that a
    // running game has nothing new to read.
    const action = installed === undefined ? 'copied' : installed === text ? 'unchanged' : 'updated';
    try {
      if (action !== 'unchanged') await writeFileSafely(configPath, text);
    } catch (error) {
      const { code, message } = error as NodeJS.ErrnoException;
      // The check above can pass and the write still be refused, since on Windows `access` doesn't
      // look at a folder's access lists.
      const isRefused = code === 'EACCES' || code === 'EPERM';
      return fail(isRefused ? 'cs2_cfg_dir_not_writable' : 'write_error', { error: message });
    }
    this.needs.diagnostics('gsi.config', 'ok', {
      action,
      cs2_path: gamePath,
      config_path: configPath,
      ...(await fileFacts(configPath)),
      configured_port: port,
      first_install: action === 'copied',
    });
    return { action, configPath };
  }

  /** Notes how the config stands, for whoever looks into a game that stays silent. */
  async report(
    gamePath: string,
    context: string,
    game: { listenerPort: number | null; running: boolean; heard: boolean },
  ) {
    const configPath = configPathOf(gamePath);
    const folder = cfgFolder(gamePath);
    const facts = await fileFacts(configPath);
    const configuredPort = await this.configuredPort(gamePath);
    // A game that runs without having been heard may have started before the file was up to date,
    // hence `restart_required`. `port_match` is false whenever no port can be read from the file.
    this.needs.diagnostics('gsi.config', facts.file_exists ? 'ok' : 'warn', {
      context,
      config_path: configPath,
      cfg_dir_exists: await isFolder(folder),
      cfg_dir_writable: await isWritable(folder),
      ...facts,
      configured_port: configuredPort ?? null,
      listener_port: game.listenerPort,
      port_match: configuredPort !== undefined && configuredPort === game.listenerPort,
      cs2_running: game.running,
      restart_required: game.running && !game.heard,
    });
  }

  private async template(): Promise<string | undefined> {
    for (const folder of this.needs.assetFolders) {
      const text = await readText(join(folder, fileName));
      if (text !== undefined) return text;
    }
    return undefined;
  }
}

/**
 * A file that can't be read, for whatever reason, counts as missing.
 */
const readText = (path: string) => readFile(path, 'utf8').catch(() => undefined);

const isWritable = (folder: string) =>
  access(folder, constants.W_OK).then(
    () => true,
    () => false,
  );

async function fileFacts(path: string) {
  const file = await stat(path).catch(() => undefined);
  return { file_exists: file !== undefined, file_size: file?.size, file_modified: file?.mtime.toISOString() };
}

import { statSync } from 'node:fs';
import { delimiter, isAbsolute, join } from 'node:path';

type Places = {
  env: Record<string, string | undefined>;
  /** An installed build, not a checkout. */
  packaged: boolean;
  /** What ships with the app. */
  resourcesFolder?: string;
  workingFolder: string;
  scriptFolder: string;
};

const isFile = (path: string) => statSync(path, { throwIfNoEntry: false })?.isFile() ?? false;

/** Gives a function that answers the path of FFmpeg and remembers what it found. */
export function createFfmpegPath({ env, packaged, resourcesFolder, workingFolder, scriptFolder }: Places) {
  let found: string | undefined;
  return function ffmpegPath(): string {
    const chosen = env.TOLVANEX_FFMPEG_PATH;
    if (chosen && isFile(chosen)) return chosen;
    if (found && isFile(found)) return found;
    const folders = [
      resourcesFolder,
      // Anyone may have put a program into the folder an installed app is started from.
      ...(packaged ? [] : [workingFolder, scriptFolder]),
      ...(env.PATH ?? env.Path ?? '').split(delimiter).filter(isAbsolute),
    ];
    const name = process.platform === 'win32' ? 'ffmpeg.exe' : 'ffmpeg';
    found = folders
      .filter((folder) => folder !== undefined)
      .map((folder) => join(folder, name))
      .find(isFile);
    if (!found) throw new Error('FFmpeg is missing. Install it, or set TOLVANEX_FFMPEG_PATH to its path.');
    return found;
  };
}

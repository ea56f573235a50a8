import { powerShellText, runPowerShell, type RunProgram, runProgram } from '../../../processes/windows-programs.ts';

/** The first value of the Windows registry that `accepts` takes; nothing on other systems. */
export type ReadRegistry = (
  key: string,
  name: string,
  accepts: (value: string) => Promise<boolean>,
) => Promise<string | undefined>;

export const createReadRegistry =
  (platform: NodeJS.Platform = process.platform, run: RunProgram = runProgram): ReadRegistry =>
  async (key, name, accepts) => {
    if (platform !== 'win32') return undefined;
    const output = await run('reg.exe', ['query', key, '/v', name]).catch(() => '');
    const [, value] = /\bREG_(?:EXPAND_)?SZ\s+(.+?)\s*$/m.exec(output) ?? [];
    if (!value) return undefined;
    if (await accepts(value)) return value;
    // The program prints in the console's code page: letters that it lacks come as others, or as question marks.
    const command = `(Get-ItemProperty -LiteralPath ${powerShellText(`Registry::${key}`)} -Name ${powerShellText(name)}).${powerShellText(name)}`;
    const whole = (await runPowerShell(run, command).catch(() => '')).trim();
    return whole && (await accepts(whole)) ? whole : undefined;
  };

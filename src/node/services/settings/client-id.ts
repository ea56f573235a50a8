import { createHash } from 'node:crypto';
import { homedir, hostname, userInfo } from 'node:os';
import { runProgram } from '../../processes/windows-programs.ts';

type Machine = { host: string; user: string; platform: string; architecture: string; home: string };

function userName(readUser: typeof userInfo) {
  try {
    return readUser().username;
  } catch {
    // Some accounts, of a company's domain or in a container, have no entry to read.
    return process.env.USERNAME ?? process.env.USER ?? '';
  }
}

export const thisMachine = (readUser = userInfo): Machine => ({
  host: hostname(),
  user: userName(readUser),
  platform: process.platform,
  architecture: process.arch,
  home: homedir(),
});

const sha256 = (text: string) => createHash('sha256').update(text).digest('hex');

export function makeClientId({ host, user, platform, architecture, home }: Machine, machineSeed?: string): string {
  const parts = [host, user, platform, architecture, home, ...(machineSeed ? [machineSeed] : [])];
  return sha256(parts.join('|')).replace(/^(.{8})(.{4})(.{4})(.{4})(.{12}).*/, '$1-$2-$3-$4-$5');
}

/** Tells apart PCs that were set up alike: a hash of the id that Windows gave this one. Elsewhere there is none. */
export async function readMachineSeed(
  log: { info(message: string): void },
  platform: NodeJS.Platform = process.platform,
  run = runProgram,
): Promise<string | undefined> {
  if (platform !== 'win32') return undefined;
  try {
    const key = String.raw`HKLM\SOFTWARE\Microsoft\Cryptography`;
    const args = ['query', key, '/v', 'MachineGuid', '/reg:64'];
    const output = await run('reg.exe', args, 1500).catch((error: unknown) => {
      // It ran, but found nothing.
      if (error instanceof Error && 'code' in error && typeof error.code === 'number') return '';
      throw error;
    });
    const [guid] = /\b[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}\b/i.exec(output) ?? [];
    if (guid) return sha256(`tolvanex-machine:${guid.toLowerCase()}`);
    log.info('machine id: no seed for the client id');
  } catch {
    log.info('machine id: no seed for the client id (spawn failed)');
  }
  return undefined;
}

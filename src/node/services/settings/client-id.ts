import { execFile } from 'node:child_process';
import { createHash } from 'node:crypto';
import { homedir, hostname, userInfo } from 'node:os';
import { join } from 'node:path';

type Machine = { host: string; user: string; platform: string; architecture: string; home: string };

export const thisMachine = (): Machine => ({
  host: hostname(),
  user: userInfo().username,
  platform: process.platform,
  architecture: process.arch,
  home: homedir(),
});

const sha256 = (text: string) => createHash('sha256').update(text).digest('hex');

export function makeClientId({ host, user, platform, architecture, home }: Machine, machineSeed?: string): string {
  const parts = [host, user, platform, architecture, home, ...(machineSeed ? [machineSeed] : [])];
  return sha256(parts.join('|')).replace(/^(.{8})(.{4})(.{4})(.{4})(.{12}).*/, '$1-$2-$3-$4-$5');
}

/** Runs a program with no input and answers what it printed; rejects when it can't be started. */
type Run = (program: string, args: string[]) => Promise<string>;

const runHidden: Run = (program, args) =>
  new Promise((resolve, reject) => {
    const child = execFile(program, args, { timeout: 1500, windowsHide: true }, (error, output) => {
      if (typeof error?.code === 'string') reject(error);
      else resolve(output);
    });
    child.stdin?.end();
  });

/** Tells apart PCs that were set up alike: a hash of the id that Windows gave this one. Elsewhere there is none. */
export async function readMachineSeed(
  log: { info(message: string): void },
  platform: NodeJS.Platform = process.platform,
  run = runHidden,
): Promise<string | undefined> {
  if (platform !== 'win32') return undefined;
  try {
    const program = join(process.env.SystemRoot ?? 'C:\\Windows', 'System32', 'reg.exe');
    const key = String.raw`HKLM\SOFTWARE\Microsoft\Cryptography`;
    const output = await run(program, ['query', key, '/v', 'MachineGuid', '/reg:64']);
    const [guid] = /\b[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}\b/i.exec(output) ?? [];
    if (guid) return sha256(`tolvanex-machine:${guid.toLowerCase()}`);
    log.info('machine id: no seed for the client id');
  } catch {
    log.info('machine id: no seed for the client id (spawn failed)');
  }
  return undefined;
}

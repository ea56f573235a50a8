import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { findNativeProgram } from '../../../processes/native-program.ts';

/** The tables hold every eighth tick; what needs more has tables of its own. */
const tickStep = 8;
const keptOutputBytes = 1 << 14;

export type Extraction = { demoPath: string; outPath: string; povSteamId?: string };

/** Has the extractor write down all that only the recording can tell. It ends with `signal`. */
export async function runExtractor({ demoPath, outPath, povSteamId }: Extraction, signal: AbortSignal) {
  const program = findNativeProgram('tolvanex-demo-entities', 'TOLVANEX_DEMO_ENTITIES_PATH');
  if (!program) throw new Error('The native replay-entity extractor is not built');
  const child = spawn(
    program.command,
    [
      ...program.leadingArgs,
      demoPath,
      `--tick-step=${tickStep}`,
      ...(povSteamId && /^\d+$/.test(povSteamId) ? [`--pov-steamid=${povSteamId}`] : []),
      `--out=${outPath}`,
    ],
    { env: program.env, stdio: ['ignore', 'ignore', 'pipe'], windowsHide: true, signal, killSignal: 'SIGKILL' },
  );
  let output = '';
  child.stderr.on('data', (chunk) => {
    output = `${output}${String(chunk)}`.slice(-keptOutputBytes);
  });
  const [code, endedBy] = (await once(child, 'close')) as [number | null, string | null];
  if (code === 0) return;
  const error = output.trim() || `The replay-entity extractor ended early (code ${code ?? endedBy})`;
  throw Object.assign(new Error(error), { endedBy });
}

import { join } from 'node:path';
import { type AppLog, createAppLog, logLine, type LogSink } from './app-log.ts';
import { createDiagnostics, type Diagnostics } from './diagnostics.ts';
import { RotatingFile } from './rotating-file.ts';

type Needs = {
  /** The folder of log files. */
  folder: string;
  /** In an installed build only what a user's support needs is written, and nothing to the console. */
  packaged: boolean;
  now(): number;
  /** Where else lines go. */
  sinks?: readonly LogSink[];
};

export function createLogs({ folder, packaged, now, sinks = [] }: Needs): { log: AppLog; diagnostics: Diagnostics } {
  const file = new RotatingFile({ path: join(folder, 'tolvanex.log'), maxBytes: 5 << 20, keptFiles: 3 });
  process.once('exit', () => file.writeRest());
  const toFile: LogSink = (entry) => file.write(logLine(entry));
  const toConsole: LogSink = (entry) => void process.stderr.write(logLine(entry));
  const log = createAppLog({
    now,
    lowest: packaged ? 'info' : 'debug',
    sinks: packaged ? [toFile, ...sinks] : [toFile, toConsole, ...sinks],
  });
  return { log, diagnostics: createDiagnostics(log) };
}

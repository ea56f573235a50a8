import { inspect } from 'node:util';
import { redact } from './redact.ts';

const logLevels = ['debug', 'info', 'warn', 'error'] as const;
export type LogLevel = (typeof logLevels)[number];

/** One line at a level, with what belongs to it: an error, the figures behind a decision. Never fails. */
export type AppLog = Record<LogLevel, (message: string, ...details: unknown[]) => void>;

export type LogEntry = { timeMs: number; level: LogLevel; text: string };
export type LogSink = (entry: LogEntry) => void;

type Needs = {
  now(): number;
  /** Lines below this level go nowhere. */
  lowest: LogLevel;
  sinks: readonly LogSink[];
};

const asText = (part: unknown) =>
  typeof part === 'string' ? part : inspect(part, { depth: 4, breakLength: Infinity, maxStringLength: 4000 });

export function createAppLog({ now, lowest, sinks }: Needs): AppLog {
  const writerAt = (level: LogLevel) => {
    if (logLevels.indexOf(level) < logLevels.indexOf(lowest)) return () => {};
    return (message: string, ...details: unknown[]) => {
      const entry = { timeMs: now(), level, text: redact([message, ...details.map(asText)].join(' ')) };
      for (const sink of sinks) {
        try {
          sink(entry);
        } catch {
          // A full disk must not fail whoever had something to say.
        }
      }
    };
  };
  return { debug: writerAt('debug'), info: writerAt('info'), warn: writerAt('warn'), error: writerAt('error') };
}

/** The same log for one area, whose lines all begin with its prefix, such as `[coach]`. */
export const withPrefix = (log: AppLog, prefix: string): AppLog => ({
  debug: (message, ...details) => log.debug(`${prefix} ${message}`, ...details),
  info: (message, ...details) => log.info(`${prefix} ${message}`, ...details),
  warn: (message, ...details) => log.warn(`${prefix} ${message}`, ...details),
  error: (message, ...details) => log.error(`${prefix} ${message}`, ...details),
});

export const logLine = ({ timeMs, level, text }: LogEntry) =>
  `${new Date(timeMs).toISOString()} ${level.padEnd(5)} ${text}\n`;

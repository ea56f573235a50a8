import type { AppLog } from './app-log.ts';

type DiagnosticLevel = 'ok' | 'warn' | 'failed' | 'skipped';

/** Figures and words by snake_case name. Those left undefined are not written. */
export type DiagnosticFields = Record<string, string | number | boolean | null | undefined>;

/** Notes how a part of the app is doing, for whoever has to find out later why something did not work. */
export type Diagnostics = (area: string, level: DiagnosticLevel, fields?: DiagnosticFields) => void;

const logLevelOf = { ok: 'info', skipped: 'info', warn: 'warn', failed: 'error' } as const;

/** Entries stand in the application log, in the order of events, each ending in one JSON object. */
export const createDiagnostics =
  (log: AppLog): Diagnostics =>
  (area, level, fields = {}) =>
    log[logLevelOf[level]](`[diagnostics] ${area} ${level} ${JSON.stringify(fields)}`);

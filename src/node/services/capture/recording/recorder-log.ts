import { readdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { gameAppId } from './clip-name.ts';

/** One session of Steam's game recorder. Times in wall-clock ms. */
export type RecorderSession = {
  /** An app id as text. */
  gameId: string;
  startedAtMs: number;
  /** Null while it runs. */
  endedAtMs: number | null;
  /** Clip folders it wrote. */
  recordings: string[];
  events: RecorderEvent[];
  problems: string[];
};

export type RecorderEvent = { atMs: number; msg: string };

export const cs2Id = String(gameAppId);

/** Steam writes its logs in the PC's local time: `[2026-01-31 18:00:05] Game Recording - …`. */
const linePattern = /^\[(\d{4})-(\d\d)-(\d\d) (\d\d):(\d\d):(\d\d)\]\s*(.*)$/;
const appIdPattern = /\b(?:game|app)[ _-]?id\D{0,3}(\d+)/i;
const clipPattern = /\b[bf]g_(\d+)_\d{8}_\d{6}\b/;
const startPattern = /game started/i;
const stopPattern = /game stopped/i;
const problemPattern = /\b(error|failed|failure|cannot|can't|unable|denied|segment gap)\b/i;

export const appIdIn = (msg: string) => (appIdPattern.exec(msg) ?? clipPattern.exec(msg))?.[1];

export function parseRecorderLog(text: string): RecorderSession[] {
  const sessions: RecorderSession[] = [];
  for (const line of text.split(/\r?\n/)) {
    const [, ...parts] = linePattern.exec(line) ?? [];
    const msg = parts[6];
    if (!msg) continue;
    const [year = 0, month = 1, day, hour, minute, second] = parts.slice(0, 6).map(Number);
    const atMs = new Date(year, month - 1, day, hour, minute, second).getTime();
    const gameId = appIdIn(msg);
    let session = sessions.findLast(
      ({ gameId: id, endedAtMs }) => endedAtMs === null && (gameId === undefined || id === gameId),
    );
    if (startPattern.test(msg) || (!session && clipPattern.test(msg))) {
      // Steam was ended without a word.
      if (session) session.endedAtMs = session.events.at(-1)?.atMs ?? session.startedAtMs;
      const started = { startedAtMs: atMs, endedAtMs: null, recordings: [], events: [], problems: [] };
      session = { gameId: gameId ?? '', ...started };
      sessions.push(session);
    }
    // What it says after the end still belongs to the session.
    session ??= sessions.at(-1);
    if (!session) continue;
    session.events.push({ atMs, msg });
    if (stopPattern.test(msg)) session.endedAtMs ??= atMs;
    if (problemPattern.test(msg)) session.problems.push(msg);
    const [clip] = clipPattern.exec(msg) ?? [];
    if (clip && !session.recordings.includes(clip)) session.recordings.push(clip);
  }
  return sessions;
}

/** Null when Steam has no such log. */
export async function readRecorderSessions(steamFolder: string): Promise<RecorderSession[] | null> {
  const folder = join(steamFolder, 'logs');
  const names = (await readdir(folder).catch(() => [])).filter((name) => /record.*\.(txt|log)$/i.test(name));
  if (names.length === 0) return null;
  // The older part of a log lies beside it under another name.
  const files = await Promise.all(
    names.map(async (name) => {
      const path = join(folder, name);
      return { text: await readFile(path, 'utf8'), writtenMs: (await stat(path)).mtimeMs };
    }),
  );
  return parseRecorderLog(
    files
      .toSorted((a, b) => a.writtenMs - b.writtenMs)
      .map(({ text }) => text)
      .join('\n'),
  );
}

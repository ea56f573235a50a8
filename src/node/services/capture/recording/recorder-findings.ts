/*
 * Turns parsed recorder sessions into findings: one summary for a window that lacks a recording,
 * and one analysis of why a clip folder stopped growing. Both rank the other apps that may have
 * taken the recorder's place. Nothing is read or changed here, and the sessions have to come
 * oldest first, as the latest is taken from the end of the list.
 */
import { linesNearStop, otherAppMarginMs, stopWindowMs } from '../tuning.ts';
import { appIdIn, cs2Id, type RecorderEvent, type RecorderSession } from './recorder-log.ts';

/**
 * A session without an end is still running and so reaches past any window. Merely touching an
 * edge doesn't count as overlap.
 */
const overlaps = ({ startedAtMs, endedAtMs }: RecorderSession, fromMs: number, toMs: number) =>
  startedAtMs < toMs && (endedAtMs ?? Number.POSITIVE_INFINITY) > fromMs;

/** Ids of apps that Steam recorded, or tried to, around that time: the likeliest first. */
export function conflictingApps(
  sessions: readonly RecorderSession[],
  ofInterest: readonly RecorderSession[],
  fromMs: number,
  toMs: number,
): string[] {
  const found = new Map<string, { count: number; latestMs: number }>();
  const add = (id: string | undefined, atMs: number) => {
    // Messages without an app id, and CS2 itself, can't be a conflict.
    if (!id || id === cs2Id) return;
    const { count, latestMs } = found.get(id) ?? { count: 0, latestMs: 0 };
    found.set(id, { count: count + 1, latestMs: Math.max(latestMs, atMs) });
  };
  for (const session of sessions) {
    if (overlaps(session, fromMs - otherAppMarginMs, toMs + otherAppMarginMs)) add(session.gameId, session.startedAtMs);
  }
  // Every mention in these sessions counts, even outside the window, so an app named often
  // outranks one that had a single session.
  for (const { events, problems, startedAtMs } of ofInterest) {
    for (const { msg, atMs } of events) add(appIdIn(msg), atMs);
    // A problem carries no time of its own, so the start of its session stands in.
    for (const problem of problems) add(appIdIn(problem), startedAtMs);
  }
  return Array.from(found)
    .toSorted(([, a], [, b]) => b.count - a.count || b.latestMs - a.latestMs)
    .map(([id]) => id);
}

/** What the recorder says about the time from start to end. */
export function summariseRecorderWindow(sessions: readonly RecorderSession[], fromMs: number, toMs: number) {
  const cs2Sessions = sessions.filter(({ gameId }) => gameId === cs2Id);
  const during = cs2Sessions.filter((session) => overlaps(session, fromMs, toMs));
  const last = cs2Sessions.at(-1);
  // Without a CS2 session in the window, the last one known supplies the problems and app ids. The
  // returned sessions stay empty all the same, so callers still see the silence.
  const ofInterest = during.length > 0 || !last ? during : [last];
  return {
    sessions: during,
    recordings: Array.from(new Set(during.flatMap(({ recordings }) => recordings))),
    lastCs2SessionMs: last?.startedAtMs ?? null,
    problems: ofInterest.flatMap(({ problems }) => problems).slice(-5),
    conflictingApps: conflictingApps(sessions, ofInterest, fromMs, toMs),
  };
}

/**
 * Captures the reason without its closing punctuation: `Closed session, reason: game exited.`
 * gives `game exited`.
 */
const closingPattern = /\bclos(?:ed|ing)\b.*?(?:reason\W+|because (?:of )?)(.+?)\W*$/i;

/** Why the recorder stopped writing a clip folder after its last chunk. */
export function analyseRecorderStop(sessions: readonly RecorderSession[], clipName: string, lastChunkMs: number) {
  // A session that names the clip is the surest match; failing that, the latest one begun by the
  // time of the last chunk.
  const session =
    sessions.findLast(({ recordings }) => recordings.includes(clipName)) ??
    sessions.findLast(({ startedAtMs }) => startedAtMs <= lastChunkMs);
  if (!session) return null;
  const [fromMs, toMs] = [lastChunkMs - stopWindowMs, lastChunkMs + stopWindowMs];
  const events = session.events.filter(({ atMs }) => atMs >= fromMs && atMs <= toMs);
  const byDistance = (a: RecorderEvent, b: RecorderEvent) =>
    Math.abs(a.atMs - lastChunkMs) - Math.abs(b.atMs - lastChunkMs);
  // Of several closing messages, the one nearest to the last chunk counts.
  const closing = events.filter(({ msg }) => closingPattern.test(msg)).toSorted(byDistance)[0];
  // Looks through the whole session, because the message may come up to 30 s after the closing and
  // so outside the events picked above.
  const gameStopped = session.events.some(
    ({ atMs, msg }) =>
      closing && atMs >= closing.atMs && atMs <= closing.atMs + 30_000 && msg.includes('Game Recording - game stopped'),
  );
  // Messages without a jump become NaN and are filtered out below. Only forward jumps count: a
  // delta of 2500000 is reported as 2500, and none at all as undefined.
  const jumps = events.flatMap(({ msg }) => Number(/PTS jumped.*\[delta=(-?\d+)\]/.exec(msg)?.[1] ?? Number.NaN));
  return {
    session,
    closedBecause: closing && closingPattern.exec(closing.msg)?.[1],
    quitWhileGameRan: Boolean(closing) && !gameStopped,
    segmentGap: events.some(({ msg }) => msg.includes('would create a segment gap')),
    ptsJumpMs: Math.round(Math.max(0, ...jumps.filter(Number.isFinite)) / 1000) || undefined,
    droppedFrameSeconds: events.filter(({ msg }) => /Dropped \d+ video frames/.test(msg)).length,
    linesNear: events
      .toSorted(byDistance)
      .slice(0, linesNearStop)
      .toSorted((a, b) => a.atMs - b.atMs)
      .map(({ atMs, msg }) => `${new Date(atMs).toLocaleTimeString('en-GB')} ${msg}`),
    conflictingApps: conflictingApps(sessions, [session], fromMs, toMs),
  };
}

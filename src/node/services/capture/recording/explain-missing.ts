/*
 * Collects the evidence about a stretch of time without a recording and turns it into a diagnosis
 * plus one diagnostics event. The sessions from Steam's recorder log are boiled down to a window
 * summary, which goes into the diagnosis together with the account's settings and the folders
 * searched. The diagnosis kind then picks the note: `stopped` leads to a close look at the newest
 * clip folder, the others to a report of the recorder's silence. Trouble while reading the log or
 * noting is logged and swallowed, whereas a rejected lookup of accounts or app name rejects the
 * whole explanation.
 */
import type { AppLog } from '../../logging/app-log.ts';
import type { DiagnosticFields, Diagnostics } from '../../logging/diagnostics.ts';
import { driveSpace } from '../../storage/files/drive-space.ts';
import { diagnoseMissingRecording, type RecordingDiagnosis } from './diagnose-recording.ts';
import type { LocatedRecording, PlayerAccount } from './locate-recording.ts';
import { analyseRecorderStop, summariseRecorderWindow } from './recorder-findings.ts';
import { readRecorderSessions, type RecorderSession } from './recorder-log.ts';

/** The latest run that copied a recording: it competes with Steam for the disk. Times in wall-clock ms. */
export type LatestCopy = { startedMs: number; endedMs: number | null; readRate: number | null };

export type ExplainNeeds = {
  /** Null without Steam. */
  steamFolder(): Promise<string | null>;
  accountsOnPc(): Promise<number>;
  /** A game's name by its Steam id. */
  appName(appId: string): Promise<string | undefined>;
  /** Wall-clock ms; null while CS2 isn't running. */
  cs2RunStartedMs(): number | null;
  latestCopy(): LatestCopy | null;
  diagnostics: Diagnostics;
  log: AppLog;
};

/**
 * The window runs from startMs to endMs in wall-clock ms. A null playerAccount leaves the
 * account's settings undefined in the diagnosis, so unknown isn't mistaken for switched off.
 */
type Missing = {
  located: LocatedRecording;
  playerAccount: PlayerAccount | null;
  during: 'match' | 'setup';
  startMs: number;
  endMs: number;
};

/**
 * stoppedDuringExtraction can only be true for the kind `stopped`, since the silence note answers
 * false.
 */
export type Explanation = { diagnosis: RecordingDiagnosis; stoppedDuringExtraction: boolean; accountsOnPc: number };

/** Works out why a stretch of time has no recording, and notes for support what Steam's own log says about it. */
export async function explainMissing(needs: ExplainNeeds, missing: Missing): Promise<Explanation> {
  const { located, playerAccount, during, startMs, endMs } = missing;
  // Null (no Steam folder, or a log that failed to load) must stay distinct from an empty list:
  // only a log that was read and holds no CS2 session in the window counts as a silent recorder.
  const sessions = await readSessions(needs);
  const recorder = summariseRecorderWindow(sessions ?? [], startMs, endMs);
  // The ids come likeliest first, so one name lookup is enough; with no conflicting app this is
  // undefined and the lookup is skipped.
  const [appId] = recorder.conflictingApps;
  const accountsOnPc = await needs.accountsOnPc();
  const diagnosis = diagnoseMissingRecording(located.roots, {
    during,
    playerRecordingEnabled: playerAccount ? isRecording(playerAccount, located) : undefined,
    playerAccountName: playerAccount?.name,
    multipleAccounts: accountsOnPc > 1,
    cs2RunStartedMs: needs.cs2RunStartedMs(),
    windowStartMs: startMs,
    cs2RecordingDisabled: playerAccount?.cs2RecordingDisabled,
    overlayDisabled: playerAccount?.overlayDisabled,
    conflictingApp: appId ? { id: appId, name: await needs.appName(appId) } : null,
    steamRecorderSilent: sessions !== null && recorder.sessions.length === 0,
  });
  // Runs once the diagnosis is settled, as both notes report its kind. They catch their own
  // errors, so a failed report can't cost the caller the diagnosis.
  const stoppedDuringExtraction =
    diagnosis.kind === 'stopped'
      ? await noteStop(needs, missing, diagnosis, sessions)
      : await noteSilence(needs, missing, diagnosis, sessions !== null, recorder);
  return { diagnosis, stoppedDuringExtraction, accountsOnPc };
}

/** Steam writes its settings late: recordings newer than them prove more. */
export function isRecording({ recordingEnabled, path, configModifiedMs }: PlayerAccount, { roots }: LocatedRecording) {
  // A root that wasn't searched, or has no clips, counts as 0 and so proves nothing; the setting
  // alone decides then.
  const newest = roots.find(({ root }) => root === path)?.newestEndMs ?? 0;
  // With the setting read as off from a file changed at 10:00, a clip that ends at 10:30 still
  // means recording is on.
  return recordingEnabled || newest > configModifiedMs;
}

async function readSessions({ steamFolder, log }: ExplainNeeds): Promise<RecorderSession[] | null> {
  try {
    const folder = await steamFolder();
    return folder ? await readRecorderSessions(folder) : null;
  } catch (error) {
    log.warn("Couldn't read Steam's recorder log:", error);
    return null;
  }
}

async function noteSilence(
  { diagnostics, log }: ExplainNeeds,
  { located }: Missing,
  diagnosis: RecordingDiagnosis,
  hasLog: boolean,
  recorder: ReturnType<typeof summariseRecorderWindow>,
): Promise<false> {
  try {
    // The first root searched stands for the recording drive. Without roots, both the path and the
    // free space are undefined.
    const root = located.roots[0]?.root;
    const { sessions, recordings, lastCs2SessionMs, conflictingApps, problems } = recorder;
    diagnostics(
      'recording.silent',
      'warn',
      filled({
        diagnosis: diagnosis.kind,
        steam_log: hasLog ? 'found' : 'missing',
        sessions_during: sessions.length,
        recordings: recordings.join(','),
        last_cs2_session: iso(lastCs2SessionMs),
        recording_free_gb: await freeGB(root),
        record_path: root,
        conflicting_apps: conflictingApps.join(','),
        problems: problems.join(' | '),
      }),
    );
  } catch (error) {
    log.warn('Steam recorder silence check failed:', error);
  }
  return false;
}

/** Answers whether the recording ended while a save was reading it. */
async function noteStop(
  { diagnostics, latestCopy, log }: ExplainNeeds,
  { located, during }: Missing,
  diagnosis: RecordingDiagnosis,
  sessions: RecorderSession[] | null,
): Promise<boolean> {
  try {
    // Roots without clips sort as 0, behind those that have some.
    const newest = located.roots.toSorted((a, b) => (b.newestEndMs ?? 0) - (a.newestEndMs ?? 0))[0];
    const lastChunkMs = newest?.newestEndMs;
    // Without a newest folder and its end there is no stop to analyse, so no event is sent either.
    if (!newest?.newestFolder || !lastChunkMs) return false;
    const stop = analyseRecorderStop(sessions ?? [], newest.newestFolder, lastChunkMs);
    const copy = latestCopy();
    // A copy that hasn't ended counts as reaching the last chunk. Started at 20:00:00 with a last
    // chunk at 20:00:12, it gives true and 12000 ms into the extraction; had it ended at 20:00:10,
    // the answer would be false.
    const extracting = Boolean(copy && copy.startedMs <= lastChunkMs && (copy.endedMs ?? lastChunkMs) >= lastChunkMs);
    // A session without an end is reported as `running`, while session_ended stays undefined if no
    // session was found at all.
    diagnostics(
      'recording.recorder',
      'warn',
      filled({
        during,
        diagnosis: diagnosis.kind,
        newest_folder: newest.newestFolder,
        last_chunk: iso(lastChunkMs),
        extracting,
        ms_into_extraction: extracting && copy ? Math.round(lastChunkMs - copy.startedMs) : undefined,
        read_rate: extracting ? copy?.readRate : undefined,
        recording_free_gb: await freeGB(newest.root),
        steam_log: sessions ? 'found' : 'missing',
        session_started: iso(stop?.session.startedAtMs),
        session_ended: stop ? (iso(stop.session.endedAtMs) ?? 'running') : undefined,
        closed_because: stop?.closedBecause,
        quit_while_game_ran: stop?.quitWhileGameRan,
        segment_gap: stop?.segmentGap,
        pts_jump_ms: stop?.ptsJumpMs,
        dropped_frame_seconds: stop?.droppedFrameSeconds,
        conflicting_apps: stop?.conflictingApps.join(','),
        problems: stop?.session.problems.slice(-5).join(' | '),
      }),
    );
    // These times are local, unlike the UTC ones in the event above, hence the hint in the
    // heading.
    if (stop && stop.linesNear.length > 0) {
      const heading = `Steam recorder around the last chunk of ${newest.newestFolder} (PC local time):`;
      log.info([heading, ...stop.linesNear].join('\n'));
    }
    return extracting;
  } catch (error) {
    log.warn('Steam recorder stop check failed:', error);
    return false;
  }
}

/**
 * Zero counts as unknown, just like null and undefined.
 */
const iso = (ms: number | null | undefined) => (ms ? new Date(ms).toISOString() : undefined);

/**
 * Drops empty strings and nulls but keeps false and 0, which are findings in their own right.
 */
const filled = (fields: DiagnosticFields): DiagnosticFields =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== '' && value !== null));

/**
 * A drive that can't be queried gives undefined instead of rejecting, so that the rest of the
 * event still goes out.
 */
async function freeGB(folder: string | undefined) {
  const drive = folder ? await driveSpace(folder).catch(() => undefined) : undefined;
  return drive && Math.round(drive.freeGB);
}

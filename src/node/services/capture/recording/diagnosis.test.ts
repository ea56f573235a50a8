/*
 * Checks the words that a player gets when a recording is missing, and the findings from Steam's
 * recorder log behind them. The first table runs the diagnosis on a single root, mostly with two
 * causes at once to pin down which one wins. The second turns errors into sentences, and the last
 * test follows one made-up log through parsing, the summary of a time window and the analysis of a
 * stop.
 */
import { expect, test } from 'vitest';
import { diagnoseMissingRecording, type DiagnosisContext } from './diagnose-recording.ts';
import { analyseRecorderStop, conflictingApps, summariseRecorderWindow } from './recorder-findings.ts';
import { parseRecorderLog } from './recorder-log.ts';
import { RecordingMissingError, saveFailureMessage } from './save-failure.ts';

/**
 * Built in local time, as the log's times and the date in the 'stale' text are, so the results
 * hold in any time zone.
 */
const matchMs = new Date(2026, 0, 31, 18).getTime();
const hoursBefore = (hours: number) => matchMs - hours * 3_600_000;

type Case = {
  name: string;
  /**
   * Null means a root without footage. Left out, it becomes two hours before the match, which is a
   * 'gap' unless CS2 started earlier still.
   */
  newestMs?: number | null;
  context?: Partial<DiagnosisContext>;
  kind: string;
  /**
   * Any part of the text will do, as the check looks for it inside the whole.
   */
  detail: string;
};

// The kind and the words are checked separately because they can differ: CS2 left out by Steam
// still has the kind 'gap'. In 'nothing at all' CS2 is running as well, which shows that missing
// footage is decided before a stop.
test.each<Case>([
  {
    name: 'a switched-off recording comes first',
    newestMs: matchMs,
    context: {
      playerRecordingEnabled: false,
      playerAccountName: 'Zoë',
      multipleAccounts: true,
      cs2RecordingDisabled: true,
    },
    kind: 'recording-off',
    detail:
      "Steam's background recording is off for Zoë. In Steam, open Settings, then Game Recording, and choose Record in Background. Steam keeps this setting separately for each account, so turn it on while signed in as Zoë. Tolvanex saves every match from that recording.",
  },
  {
    name: 'nothing at all',
    newestMs: null,
    context: { cs2RunStartedMs: 1 },
    kind: 'no-recordings',
    detail: 'find any',
  },
  {
    name: 'one that stopped in this run of CS2',
    context: { cs2RunStartedMs: hoursBefore(3) },
    kind: 'stopped',
    detail: 'partway through',
  },
  { name: 'an old one', newestMs: hoursBefore(30), kind: 'stale', detail: 'is from Jan 30. Check' },
  { name: 'a gap', kind: 'gap', detail: 'Steam has recordings from around this time, but not' },
  {
    name: 'CS2 left out by Steam, before another app',
    context: { cs2RecordingDisabled: true, conflictingApp: { id: '10' } },
    kind: 'gap',
    detail: 'Steam is set not to record CS2.',
  },
  {
    name: 'another app, before the overlay',
    context: { conflictingApp: { id: '10', name: ' Wallpaper ' }, overlayDisabled: true },
    kind: 'gap',
    detail:
      "Steam tried to record Wallpaper instead of CS2, so this match wasn't saved. Open Steam's Game Recording settings and set Wallpaper to Do Not Record.",
  },
  {
    name: 'another app without a name',
    context: { conflictingApp: { id: '10', name: ' ' }, during: 'match' },
    kind: 'gap',
    detail: "Steam tried to record Steam app 10 instead of CS2, so this match isn't being captured.",
  },
  {
    name: 'the overlay does not explain a stop',
    context: { overlayDisabled: true, cs2RunStartedMs: hoursBefore(3) },
    kind: 'stopped',
    detail: 'partway through',
  },
  {
    name: 'the overlay, before a silent recorder',
    newestMs: null,
    context: { overlayDisabled: true, steamRecorderSilent: true },
    kind: 'no-recordings',
    detail: 'overlay',
  },
  {
    name: 'a silent recorder',
    newestMs: null,
    context: { steamRecorderSilent: true },
    kind: 'no-recordings',
    detail: 'never started',
  },
  {
    name: 'a silent recorder does not explain a gap',
    context: { steamRecorderSilent: true },
    kind: 'gap',
    detail: 'around this time',
  },
])('no recording: $name', ({ newestMs = hoursBefore(2), context, kind, detail }) => {
  // The context is spread last, so a case may replace `during`, as the one without an app name
  // does.
  const diagnosis = diagnoseMissingRecording([{ newestEndMs: newestMs }], {
    during: 'setup',
    windowStartMs: matchMs,
    ...context,
  });
  expect(diagnosis).toMatchObject({ kind, detail: expect.stringContaining(detail) });
});

/**
 * The message 'ENOSPC' is a trap: read as text it would mean a full drive. The expected sentences
 * hold only if this error is judged by its details first.
 */
const missing = (diagnosis: 'recording-off' | 'stopped' | 'gap', userMessage?: string) =>
  new RecordingMissingError('ENOSPC', {
    diagnosis,
    userMessage,
    rootsChecked: [],
    playerAccountKnown: true,
    stoppedDuringExtraction: false,
    recordMode: null,
    accountsOnPc: 1,
  });

// A ready-made message wins over the diagnosis. Plain errors are told apart by their text, in
// upper or lower case, and a thrown value that is no Error gets the general sentence.
test.each([
  [missing('gap', 'Told already.'), 'Told already.'],
  [missing('recording-off'), "Steam's background recording is off, so there was no footage"],
  [missing('stopped'), "Steam's recording stopped partway through your CS2 session, so"],
  [missing('gap'), "Steam didn't record this match, so there was no footage to save."],
  [new Error('No recording path set'), "Tolvanex doesn't know where Steam saves"],
  [new Error('ffmpeg exited 1: av_interleaved_write_frame(): No space left on device'), 'The drive ran out of space'],
  [new Error('write enospc'), 'The drive ran out of space'],
  [new Error("EPERM: operation not permitted, open 'x'"), "Windows won't let Tolvanex save"],
  ['odd', 'Something went wrong while saving the video.'],
])('%s is told as one sentence', (error, sentence) => {
  expect(saveFailureMessage(error)).toContain(sentence);
});

/**
 * The recording closes at 18:10:03 while the game runs until 18:40, so the stop isn't the game's
 * doing. The first app never gets a stop line, and the blank and foreign lines must be skipped.
 */
const log = `
[2026-01-31 17:30:00] Game Recording - game started [gameid=431960]
[2026-01-31 17:50:00] Game Recording - game started [gameid=730]
[2026-01-31 17:50:02] Writing to bg_730_20260131_175002
[2026-01-31 18:10:01] Dropped 14 video frames
[2026-01-31 18:10:02] Dropped 9 video frames
[2026-01-31 18:10:02] PTS jumped backwards [delta=1500000]
[2026-01-31 18:10:03] Continuing would create a segment gap
[2026-01-31 18:10:03] Closing recording bg_730_20260131_175002, reason: encoder stalled.
not a line of the log
[2026-01-31 18:40:00] Game Recording - game stopped [gameid=730]
[2026-01-31 19:00:00] Game Recording - game started [gameid=730]
`;

test('Steam’s recorder log tells sessions, their recordings and why one stopped', () => {
  const sessions = parseRecorderLog(log);
  const at = (hour: number, minute: number, second = 0) => new Date(2026, 0, 31, hour, minute, second).getTime();
  expect(
    sessions.map(({ gameId, startedAtMs, endedAtMs, recordings }) => [gameId, startedAtMs, endedAtMs, recordings]),
  ).toEqual([
    ['431960', at(17, 30), null, []],
    ['730', at(17, 50), at(18, 40), ['bg_730_20260131_175002']],
    ['730', at(19, 0), null, []],
  ]);
  // The window lies after the recording closed but within the session of 17:50 to 18:40, so that
  // session and its recording still count. The last CS2 session is the one from 19:00, although it
  // begins after the window.
  expect(summariseRecorderWindow(sessions, at(18, 20), at(18, 30))).toMatchObject({
    sessions: [{ startedAtMs: at(17, 50) }],
    recordings: ['bg_730_20260131_175002'],
    lastCs2SessionMs: at(19, 0),
    problems: ['Continuing would create a segment gap'],
    conflictingApps: ['431960'],
  });
  // The other app started at 17:30, so it can't have been in the way between 12:00 and 13:00.
  expect(conflictingApps(sessions, [], at(12, 0), at(13, 0))).toEqual([]);
  // The delta of 1500000 in the log comes out as 1500 ms. Dropped frames count by the seconds in
  // which they occur: 14 and 9 frames at 18:10:01 and 18:10:02 give 2, not 23.
  expect(analyseRecorderStop(sessions, 'bg_730_20260131_175002', at(18, 10, 3))).toMatchObject({
    closedBecause: 'encoder stalled',
    quitWhileGameRan: true,
    segmentGap: true,
    ptsJumpMs: 1500,
    droppedFrameSeconds: 2,
    linesNear: expect.arrayContaining(['18:10:01 Dropped 14 video frames']),
  });
});

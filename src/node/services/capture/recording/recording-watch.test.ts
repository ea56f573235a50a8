/*
 * Runs RecordingWatch against a temporary recording folder with stubbed Steam facts, so the
 * located clips are real directories while accounts, clock and game state are fixed. The issue
 * slot is a plain object that raise and clear write to, which lets each test read the current
 * issue directly. One test drives the settings check through its own recheck timer; the other
 * calls the match probe by hand with and without an earlier miss.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SetupIssue } from '../../../../shared/records/app-health.ts';
import { settingAgainMs } from '../tuning.ts';
import type { PlayerAccount } from './locate-recording.ts';
import { RecordingWatch } from './recording-watch.ts';

const matchMs = Date.UTC(2026, 0, 31, 18);
const log = { debug() {}, info() {}, warn() {}, error: console.error };

let root: string;
beforeEach(() => {
  // Faking just these two functions lets a test jump over the recheck delay, while file access and
  // Date keep working as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  root = mkdtempSync(join(tmpdir(), 'tolvanex-watch-'));
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(root, { recursive: true });
});

function setUp(settings: Partial<PlayerAccount> = {}) {
  const account = { id: '7', name: 'Zoë', path: root, recordingEnabled: true, recordMode: '1', configModifiedMs: 1 };
  // The stub hands out this same object on every call, so a test that changes account later
  // changes what the next check sees.
  Object.assign(account, settings);
  const notices: string[] = [];
  const setup: { issue: SetupIssue | null } = { issue: null };
  const watch = new RecordingWatch({
    recordingRoots: async () => [{ root, source: 'player', accountId: '7' }],
    playerAccount: async () => account,
    accountsOnPc: async () => 2,
    steamFolder: async () => null,
    appName: async () => undefined,
    savedRoot: () => root,
    saveRecordingRoot: async () => {},
    cs2RunStartedMs: () => null,
    latestCopy: () => null,
    gameState: () => ({ gameStartTime: matchMs, gameEndTime: null, playerSteamId: null }),
    issue: {
      kind: () => setup.issue?.kind ?? null,
      raise: (issue) => void (setup.issue = issue),
      clear: () => void (setup.issue = null),
    },
    showNotification: ({ title, body }) => notices.push(`${title}: ${body}`) > 0,
    openExternal() {},
    diagnostics() {},
    // One minute into the match: the probe asks for footage up to this moment, and gameStartTime
    // above has to equal the probed match or the probe returns at once.
    now: () => matchMs + 60_000,
    log,
  });
  return { watch, account, notices, setup };
}

test.each([
  { name: 'never set up', recordMode: null, told: 1 },
  { name: 'switched off', recordMode: '0', told: 0 },
])('a recording that was $name is an issue until it is switched on', async ({ recordMode, told }) => {
  const { watch, account, notices, setup } = setUp({ recordingEnabled: false, recordMode });
  await watch.checkRecordingSetting('cs2-launch');
  // A second check for the same account must not notify again, hence one notice at most after two
  // calls.
  await watch.checkRecordingSetting('match-start');
  expect(notices).toHaveLength(told);
  expect(setup.issue).toMatchObject({ kind: 'recording-off', title: "This match isn't being recorded" });
  account.recordingEnabled = true;
  await vi.advanceTimersByTimeAsync(settingAgainMs);
  // The timer starts the recheck without awaiting it, so its result has to be waited for.
  await vi.waitFor(() => expect(setup.issue).toBeNull());
});

test('a match that Steam does not record is told while it is played, but not at the first miss', async () => {
  const { watch, setup } = setUp();
  await watch.probeRecordingDuringMatch(matchMs, false);
  expect(setup.issue).toBeNull();
  await watch.probeRecordingDuringMatch(matchMs, true);
  expect(setup.issue).toMatchObject({ kind: 'no-recordings', severity: 'blocked' });

  const clip = join(root, 'video/bg_730_20260131_180000');
  mkdirSync(clip, { recursive: true });
  // Creates 00001 to 00019; the files are empty because their names are enough to count as picture
  // chunks here.
  for (let i = 1; i < 20; i++) writeFileSync(join(clip, `chunk-stream0-${String(i).padStart(5, '0')}.m4s`), '');
  await watch.probeRecordingDuringMatch(matchMs, true);
  expect(setup.issue).toBeNull();
  // A window in 1970 lies far from the clip. The error message carries the diagnosis kind in
  // brackets, and that is where the matched word comes from.
  await expect(watch.findRecording({ gameStartTime: 1, gameEndTime: 2, playerSteamId: null })).rejects.toThrow('gap');
});

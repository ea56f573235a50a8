/*
 * Checks which earlier saved match, if any, is picked as the first part of new footage. Each case
 * writes its matches as pairs of sidecar and empty video into a fresh folder, named by index, so
 * the expected file name tells which one won. Fields a case leaves out get defaults that make a
 * valid continuation, and thus each rejection comes from the one value that the case changes.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { onTestFinished, test, expect } from 'vitest';
import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import { createAppLog } from '../../logging/app-log.ts';
import { findContinuation } from './find-continuation.ts';

const log = createAppLog({ now: Date.now, lowest: 'error', sinks: [] });
const startMs = Date.UTC(2026, 0, 31, 18);
const minute = 60_000;

/**
 * The type is arbitrary; round and timestamp are what the search reads from these events.
 */
const event = (round: number, atMs: number): MatchEvent => ({ type: 'bombExplode', round, timestamp: atMs });
type Earlier = { mapName?: string; gameMode?: string; lastRound?: number; endsAtMs?: number; score?: number[] };

/** New footage of round 7 begins at `startMs`. */
test.each<{ name: string; matches: Earlier[]; firstRound?: number; found?: string }>([
  { name: 'a match that broke off', matches: [{}], found: '0.mkv' },
  { name: 'the later one of two', matches: [{}, { endsAtMs: startMs - minute }], found: '1.mkv' },
  { name: 'a chunk that both parts hold', matches: [{ endsAtMs: startMs + minute }], found: '0.mkv' },
  { name: 'an end too far inside', matches: [{ endsAtMs: startMs + minute + 1 }] },
  { name: 'after 15 minutes', matches: [{ endsAtMs: startMs - 15 * minute }], found: '0.mkv' },
  { name: 'after more', matches: [{ endsAtMs: startMs - 15 * minute - 1 }] },
  { name: 'another map', matches: [{ mapName: 'de_nuke' }] },
  { name: 'another mode', matches: [{ gameMode: 'wingman' }] },
  { name: 'an unknown mode', matches: [{ gameMode: undefined }], found: '0.mkv' },
  { name: 'a match that was further on', matches: [{ lastRound: 8 }] },
  { name: 'the same score, with changed sides', matches: [{ score: [2, 4] }], found: '0.mkv' },
  { name: 'a match with points that are gone', matches: [{ score: [5, 1] }] },
  { name: 'footage from round 1', matches: [{ lastRound: 1 }], firstRound: 1 },
])('$name', async ({ matches, firstRound = 7, found }) => {
  const outputDir = mkdtempSync(join(tmpdir(), 'tolvanex-continuation-'));
  onTestFinished(() => rmSync(outputDir, { recursive: true }));
  for (const [i, match] of matches.entries()) {
    // By default the earlier part ends in round 7, two minutes before the new footage, with no
    // points that could contradict it.
    const { mapName = 'de_mirage', lastRound = 7, endsAtMs = startMs - 2 * minute, score = [0, 0] } = match;
    // CT first. The new footage stands at 4:2, so 2:4 fits once sides are swapped, while 5:1 fits
    // neither way: 4 is below 5, and swapped, 2 is below 5.
    const [ctScore, tScore] = score;
    // The mode is looked up with `in` because a default would turn an explicit undefined into
    // 'competitive', and the unknown mode would go untested.
    const metadata = {
      id: '',
      mapName,
      ctScore,
      tScore,
      gameMode: 'gameMode' in match ? match.gameMode : 'competitive',
    };
    // The latest event stands first on purpose of the check: taking the last array entry would
    // yield round 1 instead of lastRound.
    const events = [event(lastRound, endsAtMs), event(1, endsAtMs - minute)];
    const sidecar = { metadata, videoStartTime: endsAtMs - 20 * minute, events };
    writeFileSync(join(outputDir, `${i}.json`), JSON.stringify(sidecar));
    // The video's content is not read; its name leads to the sidecar.
    writeFileSync(join(outputDir, `${i}.mkv`), '');
  }
  // The first new event has round 0 and must be skipped when the starting round is determined.
  const continuation = await findContinuation({
    outputDir,
    excludeVideoPath: join(outputDir, 'new.mkv'),
    mapName: 'de_mirage',
    gameMode: 'competitive',
    newEvents: [
      event(0, startMs),
      { type: 'roundStart', round: firstRound, timestamp: startMs + 1000, playerTeam: 'CT', ctScore: 4, tScore: 2 },
    ],
    newVideoStartTime: startMs,
    log,
  });
  expect(continuation && basename(continuation.videoPath)).toBe(found ?? null);
});

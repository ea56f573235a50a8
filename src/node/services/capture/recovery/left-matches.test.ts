/*
 * Checks that a match left without a save is found again and that its true end is worked out.
 * Steam's timeline is written for a 600-second match, while the app's own record stops at a
 * varying moment.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { MatchScript } from '../../../../../test/pretend/match-script.ts';
import { writeTimeline } from '../../../../../test/pretend/timeline.ts';
import { endOf, readLeftMatches } from './left-matches.ts';

const startMs = Date.UTC(2026, 0, 31, 18);

// At 590 seconds the timeline is just 10 seconds further, which counts as the same end, so the
// app's own time stands. At 120 seconds it is 480 further, and the timeline's end is taken.
test.each([
  { name: 'seen to its end', seenSeconds: 590, endSeconds: 590 },
  { name: 'missed for its last minutes', seenSeconds: 120, endSeconds: 600 },
])('a match that was $name is known whole', async ({ seenSeconds, endSeconds }) => {
  const root = mkdtempSync(join(tmpdir(), 'tolvanex-left-'));
  onTestFinished(() => rmSync(root, { recursive: true }));
  writeTimeline(root, startMs, [new MatchScript({ startMs }).freezeTime().wait(600).roundEnd('CT')]);
  const events = join(root, 'capture');
  mkdirSync(events);
  const metadata = { id: '', mapName: 'de_mirage', ctScore: 2, tScore: 1, timestamp: startMs + seenSeconds * 1000 };
  const record = JSON.stringify({ events: [], videoStartTime: startMs, metadata });
  for (const name of ['temp_events.json', 'temp_events_1.json', 'temp_events_2.json']) {
    writeFileSync(join(events, name), record);
  }
  // Of three equal records one remains: temp_events.json does not have the name of an ended match,
  // and temp_events_1.json is passed as in use.
  const left = await readLeftMatches(events, new Set([join(events, 'temp_events_1.json')]));
  expect(left).toMatchObject([
    { match: { map: 'de_mirage', ctScore: 2 }, eventsPath: join(events, 'temp_events_2.json') },
  ]);
  expect(left[0] && (await endOf(left[0].match, [root]))).toBe(startMs + endSeconds * 1000);
});

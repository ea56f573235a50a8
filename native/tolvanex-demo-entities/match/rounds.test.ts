/*
 * Writes a recording of 300 ticks with one broken update, then checks that a freeze end inside the
 * damaged stretch is counted for the right round. The event can still be read there, but the state
 * of the game rules cannot.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { breakTick } from '../../../test/pretend/demo-writer/broken-update.ts';
import { RecordingWriter } from '../../../test/pretend/demo-writer/recording-writer.ts';
import { extractMatch } from '../extract-match.ts';

test('a round that began while the recording was damaged is not taken for the one before', () => {
  const folder = mkdtempSync(join(tmpdir(), 'tolvanex-rounds-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const path = join(folder, 'damaged.dem');
  const writer = new RecordingWriter({ path, mapName: 'de_mirage', people: [], fullPacketTicks: 100 });
  // The last number serves as both the count of round ends and the rounds played, so the two
  // change in the same tick.
  const named = ([freeze, starts, ends]: readonly number[]) => ({
    'm_pGameRules.m_bFreezePeriod': freeze === 1,
    'm_pGameRules.m_nRoundStartCount': starts!,
    'm_pGameRules.m_nRoundEndCount': ends!,
    'm_pGameRules.m_totalRoundsPlayed': ends!,
  });
  const rules = writer.spawn('CCSGameRulesProxy', 60, named([0, 0, 0]));
  // Each entry is freeze, starts, ends. The first round ends at 120 and the second starts at 140,
  // both while the state is lost.
  const changes = new Map([
    [10, [1, 1, 0]],
    [30, [0, 1, 0]],
    [120, [0, 1, 1]],
    [140, [1, 2, 1]],
    [160, [0, 2, 1]],
    [250, [0, 2, 2]],
  ]);
  for (let tick = 1; tick <= 300; tick++) {
    const change = changes.get(tick);
    if (change) writer.set(rules, named(change));
    if (tick === 30 || tick === 160) writer.event('round_freeze_end', {});
    if (tick === 110) breakTick(writer);
    writer.nextTick();
  }
  writer.finish();

  const { gaps, freezeEnds } = extractMatch(path, { tickStep: 8 });
  // Full packets come every 100 ticks, so the state broken at 110 is whole again at 200.
  expect(gaps).toMatchObject([{ fromTick: 110, toTick: 199 }]);
  // At tick 160 the last state read still said 0 rounds played. The 1 shows that the mark waited
  // for the new state yet kept its own tick.
  expect(freezeEnds.map(({ tick, totalRoundsPlayed }) => [tick, totalRoundsPlayed])).toEqual([
    [30, 0],
    [160, 1],
  ]);
});

/*
 * Writes a short match to a temporary folder, extracts it and checks who is credited while a human
 * plays a bot. Ana dies, takes over Bo, and kills Cem with Bo's body before the next round gives
 * it back.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { RecordedMatch } from '../../../test/pretend/demo-writer/recorded-match.ts';
import { extractMatch } from '../extract-match.ts';

const folder = mkdtempSync(join(tmpdir(), 'tolvanex-players-'));
afterAll(() => rmSync(folder, { recursive: true }));

test('a bot stays itself while a human plays it', () => {
  const path = join(folder, 'takeover.dem');
  const match = new RecordedMatch({
    path,
    players: [
      { name: 'Ana', steamId: '76561198000000001', side: 'T' },
      { name: 'Bot Bo', steamId: '0', side: 'T' },
      { name: 'Cem', steamId: '76561198000000003', side: 'CT' },
    ],
  });
  const [ana, bo, cem] = match.players as [
    RecordedMatch['players'][0],
    RecordedMatch['players'][0],
    RecordedMatch['players'][0],
  ];
  match.startRound();
  bo.moveTo({ x: 500, y: 0, z: 0 });
  match.wait(1);
  match.hit(cem, ana, 'ak47', { damage: 100 });
  match.wait(1);
  // Read before the takeover, so it is the tick at which the span of control must start.
  const takenTick = match.tick;
  match.takeOver(ana, bo);
  match.wait(1);
  match.hit(bo, cem, 'glock', { damage: 100 });
  match.wait(1);
  const backTick = match.tick;
  match.startRound();
  match.wait(1);
  match.finish();

  const { players, kills, ticks } = extractMatch(path, { tickStep: 8 });
  // The span ends one tick before the new round, as the bot has its body back in that round's
  // first tick.
  expect(players.map(({ steamId, controlledBy }) => [steamId, controlledBy])).toEqual([
    ['76561198000000001', []],
    ['BOT-1', [{ steamId: '76561198000000001', startTick: takenTick, endTick: backTick - 1 }]],
    ['76561198000000003', []],
  ]);
  // The first kill is Ana's own death. In this one the bot is the attacker, at the place it was
  // moved to, and the human is named only as its controller.
  expect(kills[1]).toMatchObject({
    attackerSteamId: 'BOT-1',
    attackerControllerSteamId: '76561198000000001',
    attackerPos: { x: 500, y: 0, z: 0 },
    victimControllerSteamId: null,
  });
  // Each of the three players has one row per step, dead or alive. If the last tick were 20, steps
  // 0, 1 and 2 would give 9 rows.
  expect(ticks.count).toBe(3 * (Math.floor((match.tick - 1) / 8) + 1));
});

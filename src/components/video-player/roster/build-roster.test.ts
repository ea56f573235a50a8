/*
 * Plays a made-up match of three rounds once, then asks for the roster at chosen ticks and checks
 * rows, feed and score. The tests share that one artifact and only read it; a test that needs
 * other data passes it as changes to the helper, which cuts the match to one round. Rounds are
 * looked up by index and rows by round number, so the two have to agree.
 */
import { describe, expect, test } from 'vitest';
import { playMatch } from '../../../../test/pretend/match-maker/play-match.ts';
import { artifactOf } from '../../../../test/pretend/match-maker/to-artifact.ts';
import { splitPlayerSeries } from '../../../shared/replay/player-series.ts';
import { inferSides } from '../../../shared/replay/sides.ts';
import { buildRoster, sameRosterRow } from './build-roster.ts';

const artifact = artifactOf(playMatch({ rounds: 3 }), { clouds: false });
const { rounds, players, kills = [] } = artifact;
const ser = splitPlayerSeries(artifact);
/**
 * Missing rows count as none.
 */
const ofRound = <Row extends { round: number }>(round: number, rows: readonly Row[] = []) =>
  rows.filter((row) => row.round === round);

/**
 * The changes are spread last, so they replace what was cut from the match, as the test with the
 * unknown victim does with its kills.
 */
const rosterAt = (round: number, tick: number, changes = {}) => {
  const { povTicks: _pov, ...rest } = artifact;
  const data = {
    ...rest,
    artifactVersion: artifact.version,
    round: rounds[round]!,
    kills: ofRound(round, kills),
    bomb: ofRound(round, artifact.bomb),
    ...changes,
  };
  return buildRoster({
    data,
    ser,
    rounds,
    sideInput: inferSides(players),
    tick,
    displayPovSteamId: players[0]!.steamId,
  });
};

describe('the roster', () => {
  const kill = ofRound(2, kills)[0]!;

  test('lists both teams by number, with the bomb on one player', () => {
    const { ct, t, hasEquip, feed } = rosterAt(2, rounds[2]!.freezeEndTick + 10);
    expect([ct, t].map((team) => team.map(({ number }) => number))).toEqual([
      [1, 2, 3, 4, 5],
      [1, 2, 3, 4, 5],
    ]);
    // Exactly one row is the point of view, because the helper names the first player for it.
    expect([...ct, ...t].filter(({ isPov }) => isPov)).toHaveLength(1);
    expect(t.filter(({ carrier }) => carrier)).toHaveLength(1);
    expect(ct[0]).toMatchObject({ health: 100, alive: true, weapon: expect.stringMatching(/./) as string });
    expect([hasEquip, feed]).toEqual([true, []]);
  });

  test('shows a death at once, and its kill for a few seconds', () => {
    const { ct, t, feed } = rosterAt(2, kill.tick + 8);
    const victim = [...ct, ...t].find(({ steamId }) => steamId === kill.victimSteamId);
    expect(victim).toMatchObject({ alive: false, health: 0, blind: 0 });
    expect(feed[0]).toMatchObject({ attackerName: kill.attackerName, victimName: kill.victimName });
    expect(rosterAt(2, kill.tick - 1).feed).toEqual([]);
    // Nine seconds at 64 ticks a second: one more than the feed keeps a kill.
    expect(rosterAt(2, kill.tick + 64 * 9).feed.map(({ tick }) => tick)).not.toContain(kill.tick);
  });

  test('counts the rounds won so far for the team on each side', () => {
    const last = rounds.at(-1)!;
    // Counting by side gives a team's score only while the teams haven't changed sides, so this
    // holds for a short match. Round 0 is left out, as it is in the score itself.
    const won = (side: string) => rounds.filter(({ round, winner }) => round > 0 && winner === side).length;
    const before = rosterAt(1, rounds[1]!.freezeEndTick);
    // A round that ends on the very tick asked for counts already.
    const after = rosterAt(last.round, last.endTick);
    expect([before.ctScore, before.tScore]).toEqual([0, 0]);
    expect([after.ctScore, after.tScore]).toEqual([won('CT'), won('T')]);
  });

  test('names no killer for the world, and puts strangers on the T side', () => {
    // No series has this victim's id, so no side is found and the fallback shows. The killer has
    // no id at all and stays without a side.
    const death = { ...kill, attackerName: null, attackerSteamId: null, victimSteamId: 'stranger' };
    const [entry] = rosterAt(2, kill.tick, { kills: [death] }).feed;
    expect(entry).toMatchObject({ attackerName: null, attackerSide: null, victimSide: 'T' });
  });

  test('knows when a row has changed', () => {
    const [row] = rosterAt(2, rounds[2]!.freezeEndTick).ct;
    // The copied loadout is another array with the same weapons, which must not count as a change.
    expect(sameRosterRow(row!, { ...row!, loadout: [...row!.loadout!] })).toBe(true);
    expect(sameRosterRow(row!, { ...row!, loadout: ['AWP'] })).toBe(false);
    expect(sameRosterRow(row!, { ...row!, health: 1 })).toBe(false);
  });
});

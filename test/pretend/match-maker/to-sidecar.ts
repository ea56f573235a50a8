/*
 * Tells a match as one player's list of events, round by round, with the running score carried
 * from one round to the next. Within a round the order is start, end of freeze time, the actions
 * in between, then a won clutch and the round's end. Events carry the clock's lag, as the game's
 * posts do, while the video's start and the match's own timestamp don't. Kills, clutches and sides
 * are worked out from the hurts and tracks rather than read from the actions.
 */
import { createHash } from 'node:crypto';
import { roundSeconds } from '../../../src/shared/game-constants.ts';
import type { Side } from '../../../src/shared/records/basics.ts';
import type { MatchEvent } from '../../../src/shared/records/match-event.ts';
import type { Sidecar } from '../../../src/shared/records/sidecar.ts';
import { clutchesOf } from './account.ts';
import { type PlayedMatch, tickrate } from './played-match.ts';
import { sideOfPlayer } from './sides-played.ts';
import { type MatchClock, wallMsOf } from './to-posts.ts';

type SidecarOptions = {
  /** The recording player. */
  you?: number;
  /** The tick of the video's first frame. */
  fromTick?: number;
};

/** What the app would have written beside the video of this match, seen by one of its players. */
export function sidecarOf(
  played: PlayedMatch,
  clock: MatchClock,
  { you = 0, fromTick = 0 }: SidecarOptions = {},
): Sidecar {
  const { players, rounds, actions, map, seed } = played;
  const events: MatchEvent[] = [];
  const { name: playerName, steamId } = players[you]!;
  // The same fallback as in `postsOf`; they have to stay equal.
  const lagMs = clock.lagMs ?? 120;
  const score: Record<Side, number> = { CT: 0, T: 0 };
  const clutches = clutchesOf(played).filter(({ player }) => player === you);

  for (const round of rounds) {
    const side = sideOfPlayer(played, you, round.round);
    const enemies = side === 'CT' ? 'T' : 'CT';
    // Half-time: the score goes with the teams.
    const before = rounds.findLast((other) => other.round > 0 && other.round === round.round - 1);
    // The knife round is no `before`, so choosing the other side after it swaps nothing. At
    // half-time 8:4 becomes 4:8, ahead of the `roundStart` event that reports it.
    if (before && sideOfPlayer(played, you, before.round) !== side) Object.assign(score, { CT: score.T, T: score.CT });
    // Round time counts from the end of the freeze and is 0 until then.
    const timing = (tick: number) => ({
      timestamp: Math.round(wallMsOf(clock, tick) + lagMs),
      // Live, nobody can tell the knife round from the first.
      round: Math.max(1, round.round),
      roundTimeSeconds: Math.max(0, (tick - round.freezeEndTick) / tickrate),
    });
    events.push(
      { ...timing(round.startTick), type: 'roundStart', playerTeam: side, ctScore: score.CT, tScore: score.T },
      { ...timing(round.freezeEndTick), type: 'freezetimeEnd' },
    );
    // Counts this round's kills of enemies and begins again at 0 in the next.
    let kills = 0;
    for (const action of actions) {
      // Both bounds belong to the round, so a kill or explosion on the tick of the end event still
      // counts.
      if (action.tick < round.startTick || action.tick > round.endEventTick) continue;
      const at = timing(action.tick);
      if (action.kind === 'hurt' && action.healthAfter === 0) {
        const { weapon, hitgroup } = action;
        // The death is tested first, so killing oneself isn't a kill. Killing a teammate gives no
        // event either.
        if (action.victim === you) events.push({ ...at, type: 'death', playerName });
        else if (action.attacker === you && sideOfPlayer(played, action.victim, round.round) !== side) {
          // The count goes up while this event is built, so the second kill says 2 here and adds a
          // `multiKill` of 2 after it.
          events.push({ ...at, type: 'kill', playerName, weapon, isHeadshot: hitgroup === 1, roundKillCount: ++kills });
          if (kills > 1) events.push({ ...at, type: 'multiKill', playerName, killCount: kills, weapon });
        } else if (action.assister === you) {
          events.push({ ...at, type: 'assist', playerName, isFlashAssist: action.assistedFlash });
        }
        // A clutch starts at the death that leaves the player alone against the noted number of
        // enemies. Both sides are therefore counted anew after each death, and the event is given
        // once.
        const clutch = clutches.find(
          (each) => each.round === round.round && each.against === livingAt(played, enemies, round.round, action.tick),
        );
        const isAlone = livingAt(played, side, round.round, action.tick) === 1;
        if (clutch && isAlone && !events.some((event) => event.type === 'clutchStart' && event.round === at.round)) {
          const { against } = clutch;
          events.push({ ...at, type: 'clutchStart', playerName, enemiesAlive: against, clutchSize: against });
        }
      } else if (action.kind === 'planted') events.push({ ...at, type: 'bombPlant' });
      else if (action.kind === 'defused') events.push({ ...at, type: 'bombDefuse' });
      else if (action.kind === 'exploded') events.push({ ...at, type: 'bombExplode' });
    }
    // Raised after `roundStart` was pushed and before `roundEnd`, so the one has the score before
    // the round and the other the score after it.
    score[round.winner]++;
    const clutch = clutches.find((each) => each.round === round.round);
    if (clutch?.won) {
      events.push({ ...timing(round.endEventTick), type: 'clutchWin', playerName, clutchSize: clutch.against });
    }
    events.push({
      ...timing(round.endEventTick),
      type: 'roundEnd',
      winTeam: round.winner,
      ctScore: score.CT,
      tScore: score.T,
    });
    // The knife round's win shows in its own `roundEnd`, then the match begins at 0:0.
    if (round.round === 0) Object.assign(score, { CT: 0, T: 0 });
  }

  const last = rounds.at(-1)!;
  // Calibration leaves out the knife round, which shares its number with round 1. Its video time
  // counts from `fromTick`: with freeze time ending 640 ticks after that, it is 640 divided by the
  // tickrate.
  return {
    schemaVersion: 2,
    metadata: {
      id: matchIdOf(`${map.name} ${seed} ${rounds.length} ${clock.startMs}`),
      mapName: map.name,
      gameMode: 'competitive',
      ctScore: score.CT,
      tScore: score.T,
      playerTeam: sideOfPlayer(played, you, last.round),
      timestamp: Math.round(wallMsOf(clock, last.endTick)),
    },
    events,
    notes: [],
    videoStartTime: Math.round(wallMsOf(clock, fromTick)),
    roundCalibration: Object.fromEntries(
      rounds
        .filter(({ round }) => round > 0)
        .map(({ round, freezeEndTick }) => [
          round,
          {
            absoluteTimestamp: Math.round(wallMsOf(clock, freezeEndTick) + lagMs),
            phaseEndsInAtStart: roundSeconds,
            videoTimeSeconds: (freezeEndTick - fromTick) / tickrate,
          },
        ]),
    ),
    matchContext: { povPlayerSteamId: steamId, povPlayerName: playerName },
  };
}

/**
 * Players who die on the same tick are missing together, so each of those deaths sees the same
 * number.
 */
const livingAt = (played: PlayedMatch, side: Side, round: number, tick: number) =>
  // The tick's own note was taken after what happened in it.
  played.tracks.filter(({ health }, i) => sideOfPlayer(played, i, round) === side && health[tick]! > 0).length;

/** The same match has the same id. */
function matchIdOf(text: string) {
  // Cuts the hash into the form of a UUID, with a fixed 4 and 8 in place of the hash's own digits
  // at 12 and 16. The id depends on map, seed, number of rounds and start time, not on the player
  // watching.
  const hex = createHash('sha256').update(text).digest('hex');
  return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-4${hex.slice(13, 16)}-8${hex.slice(17, 20)}-${hex.slice(20, 32)}`;
}

/*
 * Plays a match from warm-up to the last round and returns its rounds, actions and a track for
 * each player. One seeded random source feeds everything, so an additional draw anywhere changes
 * all that comes after it. Each round is left to playRound, which calls back once a tick to have
 * the state of all players noted. Between rounds this code handles what outlasts them: sides,
 * money, streaks of losses and the score.
 */
import type { Side } from '../../../src/shared/records/basics.ts';
import { makeMap, planOf, type PretendMap } from '../maps/map-maker.ts';
import { seededRandom } from '../random.ts';
import { rewardOfLoss, rewardOfWin, startMoney } from './economy.ts';
import type { MatchPlayer, PlayedMatch, PlayedRound, Track } from './played-match.ts';
import { tickrate } from './played-match.ts';
import { lineUp, playRound } from './play-round.ts';
import { Scene } from './scene.ts';
import { Soldier } from './soldier.ts';
import { tacticsOf } from './tactics.ts';

export type MatchOptions = {
  map?: PretendMap;
  seed?: number;
  /** Ends the match early, for tests that need only a few rounds. */
  rounds?: number;
  /**
   * Sides change after this many rounds, and one win more than this decides the match.
   */
  halfRounds?: number;
  /** Rounds of half a minute, without a knife round before them: for people who watch. */
  quick?: boolean;
};

const warmupSeconds = 3;
/**
 * Used only to reserve room in the tracks. A typed array silently ignores writes past its end, so
 * the rounds must on average stay below this.
 */
const longestRoundSeconds = 200;
const names = ['Zoë', 'Milan', 'Ира', 'tapir', 'Ngozi', 'Sven', 'kōhai', 'Bram', 'Lucía', 'Ólafur'];
/**
 * A bigint, because numbers of this size are beyond what a double holds exactly.
 */
const firstSteamId = 76561197961265729n;

/** The one whose game records: the first of the players. */
export const youIndex = 0;

/** Plays a whole match. The same seed plays it again, tick by tick. */
export function playMatch({
  map = 'de_mirage',
  seed = 1,
  rounds = 24,
  halfRounds = 12,
  quick = false,
}: MatchOptions = {}): PlayedMatch {
  const random = seededRandom(seed);
  const made = makeMap(planOf(map));
  const scene = new Scene(made, random);
  const tactics = tacticsOf[map];
  const knifeSides = names.map((_, i): Side => (i < 5 ? 'CT' : 'T'));
  // The last argument varies around 1: a draw of 0.5 gives exactly 1.
  scene.soldiers = knifeSides.map((side, i) => new Soldier(i, side, 0.75 + random() * 0.5));
  // Must come after the soldiers, as it makes one track for each. The extra round is the knife
  // round.
  const notes = new Notes(scene, (rounds + 1) * longestRoundSeconds * tickrate);
  const played: PlayedRound[] = [];

  // Gives everyone a place before the first tick is noted.
  lineUp(scene);
  for (let i = 0; i < warmupSeconds * tickrate; i++) notes.passTick();
  const playOne = (round: number, isPistolRound: boolean) => {
    const startTick = scene.tick;
    scene.clear();
    scene.tell({ kind: 'roundStart' });
    const outcome = playRound(scene, tactics, { knife: round === 0, isPistolRound, quick }, notes.passTick);
    // The tick has already moved on, so the last one noted is one less. The next round then starts
    // at endTick + 1.
    played.push({ round, startTick, ...outcome, endTick: scene.tick - 1 });
    return outcome;
  };

  const knife = quick ? undefined : playOne(0, false);
  strip(scene);
  // The winners like to defend.
  if (knife?.winner === 'T') switchSides(scene);
  scene.tell({ kind: 'restart' });
  // Read after the possible switch, so these are the sides of round 1 and not of the knife round.
  const startingSides = scene.soldiers.map(({ side }) => side);

  // Counted for the two teams rather than for CT and T, so the score survives the change of sides.
  const wins = { first: 0, second: 0 };
  const losses: Record<Side, number> = { CT: 0, T: 0 };
  for (let round = 1; round <= rounds; round++) {
    // With 12 rounds a half this is round 13, before it is played. Equipment, money and losses all
    // start afresh.
    if (round === halfRounds + 1) {
      strip(scene);
      switchSides(scene);
      Object.assign(losses, { CT: 0, T: 0 });
    }
    const { winner, reason } = playOne(round, round === 1 || round === halfRounds + 1);
    const loser = winner === 'CT' ? 'T' : 'CT';
    // A win takes one step off the count instead of clearing it: after three losses and a win, 2
    // remain.
    losses[winner] = Math.max(0, losses[winner] - 1);
    losses[loser]++;
    const byObjective = reason === 'bomb_exploded' || reason === 'bomb_defused';
    for (const soldier of scene.soldiers) {
      // Paid by the side just played, with the new loss already counted, so a first loss is
      // rewarded as 1.
      scene.earn(soldier, soldier.side === winner ? rewardOfWin(byObjective) : rewardOfLoss(losses[loser]));
    }
    wins[scene.soldiers[youIndex]!.side === winner ? 'first' : 'second']++;
    // At 12 to 12 nobody is past the half, and the match ends when the rounds run out.
    if (Math.max(wins.first, wins.second) > halfRounds) break;
  }
  const players = names.map((name, i): MatchPlayer => ({
    name,
    steamId: String(firstSteamId + BigInt(i * 1000)),
    startingSide: startingSides[i]!,
    knifeSide: knifeSides[i]!,
  }));
  return {
    map: made,
    seed,
    players,
    rounds: played,
    actions: scene.actions,
    tracks: notes.finish(),
    ticks: scene.tick,
  };
}

/** New halves begin with nothing. */
function strip(scene: Scene) {
  scene.tell({ kind: 'strip' });
  for (const soldier of scene.soldiers) {
    Object.assign(soldier, { items: [], held: undefined, armor: 0, helmet: false, kit: false });
    // Tells the difference, so it has to come before the money is set.
    scene.tell({ kind: 'money', player: soldier.index, amount: startMoney - soldier.money });
    soldier.money = startMoney;
  }
}

function switchSides(scene: Scene) {
  for (const soldier of scene.soldiers) soldier.side = soldier.side === 'T' ? 'CT' : 'T';
  scene.tell({ kind: 'switchSides' });
}

/** Writes down where everyone is, tick by tick. */
class Notes {
  private readonly scene: Scene;
  private readonly tracks: Track[];

  constructor(scene: Scene, most: number) {
    this.scene = scene;
    this.tracks = scene.soldiers.map(() => ({
      x: new Float32Array(most),
      y: new Float32Array(most),
      z: new Float32Array(most),
      yaw: new Float32Array(most),
      pitch: new Float32Array(most),
      duck: new Uint8Array(most),
      health: new Uint8Array(most),
      armor: new Uint8Array(most),
      money: new Uint16Array(most),
      helmet: new Uint8Array(most),
      kit: new Uint8Array(most),
    }));
  }

  /**
   * An arrow function in a field, so that it keeps its this when it is handed to playRound as a
   * bare callback.
   */
  readonly passTick = () => {
    const { tick, soldiers } = this.scene;
    for (const [i, track] of this.tracks.entries()) {
      const soldier = soldiers[i]!;
      track.x[tick] = soldier.x;
      track.y[tick] = soldier.y;
      track.z[tick] = soldier.z;
      track.yaw[tick] = soldier.yaw;
      track.pitch[tick] = soldier.pitch;
      // Stored in hundredths, since the array holds whole numbers only: 0.5 becomes 50.
      track.duck[tick] = Math.round(soldier.duck * 100);
      track.health[tick] = soldier.health;
      track.armor[tick] = soldier.armor;
      track.money[tick] = soldier.money;
      track.helmet[tick] = soldier.helmet ? 1 : 0;
      track.kit[tick] = soldier.kit ? 1 : 0;
    }
    // Comes last: everything above belongs to the tick that ends here, and the round's loops rely
    // on this step to get on.
    this.scene.tick++;
  };

  finish(): Track[] {
    // Cuts the reserved room down to the ticks played. The current tick isn't noted yet and stays
    // out.
    const { tick } = this.scene;
    return this.tracks.map(
      (track) =>
        Object.fromEntries(Object.entries(track).map(([name, values]) => [name, values.slice(0, tick)])) as Track,
    );
  }
}

/*
 * Derives deaths from the hurts of a played match, clutches from those deaths, and a readable
 * account from both. The deaths come from one walk over the actions that looks back at the deaths
 * already found, and the clutches from replaying them round by round. The account names places
 * through the map's callouts and prints what happened between each round's title and its result.
 * Trades and clutches both rely on the actions being in order of time.
 */
import { calloutTopologyOf } from '../../../src/shared/maps/callout-topology.ts';
import { MapCallouts } from '../../../src/shared/maps/map-callouts.ts';
import type { Side } from '../../../src/shared/records/basics.ts';
import { tradeWindowSeconds } from '../../../src/shared/game-constants.ts';
import { type ActionOf, type PlayedMatch, type PlayedRound, tickrate } from './played-match.ts';
import { sideOfPlayer } from './sides-played.ts';

export type Death = ActionOf<'hurt'> & {
  round: number;
  /** The victim had killed a team mate of the attacker a moment before. */
  trades: boolean;
  /** By an enemy, not by a friend's fire or one's own. */
  isKill: boolean;
};

export type Clutch = { round: number; player: number; against: number; won: boolean };

/**
 * Takes the last round that has started, so a tick between two rounds belongs to the earlier one.
 * Rounds must be sorted by start; before the first there is no answer.
 */
const roundOf = (rounds: readonly PlayedRound[], tick: number) => rounds.findLast(({ startTick }) => startTick <= tick);

/**
 * Gives one entry for each lethal hurt, in the order of the actions. A death must not come before
 * the first round starts, as its round is taken for granted.
 */
export function deathsOf(played: PlayedMatch): Death[] {
  const { actions, rounds } = played;
  const deaths: Death[] = [];
  for (const action of actions) {
    if (action.kind !== 'hurt' || action.healthAfter > 0) continue;
    const round = roundOf(rounds, action.tick)!.round;
    // The list holds just the deaths before this one, so the look goes back in time: did this
    // victim kill someone in the same round, no longer ago than the window? Exactly the window
    // still counts.
    const trades = deaths.some(
      (death) =>
        death.round === round &&
        death.attacker === action.victim &&
        action.tick - death.tick <= tradeWindowSeconds * tickrate,
    );
    const { attacker, victim } = action;
    // Sides are looked up for the round because teams switch. Someone who kills themselves is on
    // their own side, so that is no kill, and neither is a death without an attacker.
    const isKill = attacker !== null && sideOfPlayer(played, attacker, round) !== sideOfPlayer(played, victim, round);
    deaths.push({ ...action, round, trades: trades && isKill, isKill });
  }
  return deaths;
}

/** Everyone who stood alone against two or more while the round was open. */
export function clutchesOf(played: PlayedMatch): Clutch[] {
  const deaths = deathsOf(played);
  return played.rounds.flatMap(({ round, endEventTick, winner }) => {
    if (round === 0) return [];
    const living: Record<Side, Set<number>> = { CT: new Set(), T: new Set() };
    for (const player of played.players.keys()) living[sideOfPlayer(played, player, round)].add(player);
    const clutches: Clutch[] = [];
    // Starting from full teams, each death removes its victim and both sides are looked at again.
    // Deaths after the round's end event are left out, since nothing is at stake then.
    for (const { victim } of deaths.filter((death) => death.round === round && death.tick <= endEventTick)) {
      for (const side of ['CT', 'T'] as const) {
        living[side].delete(victim);
        const against = living[side === 'CT' ? 'T' : 'CT'].size;
        const [player] = living[side];
        // Each player gets one clutch a round, with the number of enemies at the moment they were
        // first found alone. Alone against 3 stays 3, even when a kill later makes it 2.
        const isNew = player !== undefined && !clutches.some((clutch) => clutch.player === player);
        if (living[side].size === 1 && against >= 2 && isNew)
          clutches.push({ round, player, against, won: winner === side });
      }
    }
    return clutches;
  });
}

/**
 * Time since the freeze ended, in whole seconds rounded down: 90 seconds give 1:30. Before that it
 * is negative, so half a second early gives -0:01. The sign is written apart so that it isn't lost
 * when the minutes are 0.
 */
const clockAt = (tick: number, { freezeEndTick }: PlayedRound) => {
  const seconds = Math.floor((tick - freezeEndTick) / tickrate);
  return `${seconds < 0 ? '-' : ''}${Math.floor(Math.abs(seconds) / 60)}:${String(Math.abs(seconds) % 60).padStart(2, '0')}`;
};

/** The match in plain words, a line for everything that matters: what a test may take for the truth. */
export function writeAccount(played: PlayedMatch): string {
  const { map, players, rounds, actions, tracks } = played;
  const topology = calloutTopologyOf(map.facts)!;
  const callouts = new MapCallouts(map.grid, map.membership, topology.regions);
  const nameOf = (player: number | null) => (player === null ? 'the world' : players[player]!.name);
  const placeOf = (player: number, tick: number) => {
    const { x, y, z } = tracks[player]!;
    return callouts.labelAt(x[tick]!, y[tick]!, z[tick]!) ?? 'nowhere';
  };
  // Tick and victim make one key: tick 500 and victim 3 give 5003. It is unique as long as player
  // numbers stay below 10, and the lookup for a hurt must use the same formula.
  const deaths = new Map(deathsOf(played).map((death) => [death.tick * 10 + death.victim, death]));
  const clutches = clutchesOf(played);
  const score = [0, 0];
  const lines = [`${map.name}, seed ${played.seed}, ${played.ticks} ticks at ${tickrate} a second`];

  // Answers undefined for whatever deserves no line, such as a hurt that leaves health, and the
  // caller skips it.
  const describe = (action: PlayedMatch['actions'][number]): string | undefined => {
    switch (action.kind) {
      case 'hurt': {
        const death = action.healthAfter === 0 && deaths.get(action.tick * 10 + action.victim);
        if (!death) return undefined;
        const how = [
          death.hitgroup === 1 && 'in the head',
          death.throughSmoke && 'through smoke',
          death.attackerBlind && 'blind',
          death.trades && 'as a trade',
          death.assister !== null && `with ${nameOf(death.assister)}'s ${death.assistedFlash ? 'flash' : 'help'}`,
        ].filter(Boolean);
        const where = `${placeOf(death.victim, death.tick)}${death.attacker === null ? '' : `, from ${placeOf(death.attacker, death.tick)}`}`;
        // The empty string at the end puts a space after the last detail, and adds nothing if
        // there are no details.
        return `${nameOf(death.attacker)} kills ${nameOf(death.victim)} with ${death.weapon} ${[...how, ''].join(' ')}(${where})`;
      }
      case 'throw': {
        // The last point of the path is where the grenade ends up.
        const { x, y, z } = action.path.at(-1)!;
        const where = callouts.labelAt(x, y, z, true);
        return `${nameOf(action.player)} throws a ${action.grenade} from ${placeOf(action.player, action.tick)} to ${where}`;
      }
      case 'blind':
        return `${nameOf(action.attacker)} blinds ${nameOf(action.victim)} for ${action.seconds} s`;
      case 'planted':
        return `${nameOf(action.player)} plants the bomb (${placeOf(action.player, action.tick)})`;
      case 'plantBegin':
        return `${nameOf(action.player)} begins to plant`;
      case 'plantAbort':
        return `${nameOf(action.player)} stops planting`;
      case 'defuseBegin':
        return `${nameOf(action.player)} begins to defuse${action.kit ? ' with a kit' : ''}`;
      case 'defuseAbort':
        return `${nameOf(action.player)} stops defusing`;
      case 'defused':
        return `${nameOf(action.player)} defuses the bomb`;
      case 'exploded':
        return 'the bomb explodes';
      case 'door':
        return action.state === 2 ? `door ${action.door} is open` : undefined;
      case 'drop':
        return `${nameOf(action.player)} drops ${action.item.name} ${action.item.id}`;
      case 'pickUp':
        return `${nameOf(action.player)} picks up ${action.item.name} ${action.item.id}`;
      case 'switchSides':
        return 'the teams switch sides';
      default:
        return undefined;
    }
  };

  for (const round of rounds) {
    const title = round.round ? `Round ${round.round}` : 'Knife round';
    lines.push(
      '',
      `${title}, ticks ${round.startTick} to ${round.endTick}, live from ${round.freezeEndTick}: ${round.plan}`,
    );
    for (const action of actions) {
      // Both ends of the round are included; what happens between rounds isn't told.
      if (action.tick < round.startTick || action.tick > round.endTick) continue;
      const told = describe(action);
      if (told) lines.push(`  ${clockAt(action.tick, round)} (${action.tick}) ${told}`);
    }
    for (const { player, against, won } of clutches.filter((clutch) => clutch.round === round.round)) {
      lines.push(`  ${nameOf(player)} ${won ? 'wins' : 'loses'} alone against ${against}`);
    }
    // The first number belongs to the team of player 0, whatever side it plays in this round, so
    // the score survives a switch of sides. Round 0 doesn't count.
    if (round.round) score[sideOfPlayer(played, 0, round.round) === round.winner ? 0 : 1]!++;
    lines.push(`  ${round.winner} wins (${round.reason}); ${score.join('-')} for ${players[0]!.name}`);
  }
  return `${lines.join('\n')}\n`;
}

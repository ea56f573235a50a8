/*
 * Turns a demo's summary into the events, score and clock that a recording would have had.
 * synthesizeTimeline sets the match's end at `endMs` and counts back, which gives every tick a
 * wall-clock time. It then walks the rounds by start tick: MatchTeams tells the sides, TeamScore
 * keeps a running total, and fightsOf and bombEventsOf fill in what happened between start and
 * end. The order of the walk matters, because each round's score is read from the wins added
 * before it.
 */
import type { ArtifactKill, ArtifactRound, ArtifactSummary } from '../../../../shared/records/artifact.ts';
import type { Side } from '../../../../shared/records/basics.ts';
import type { DemoSync } from '../../../../shared/records/demo-snapshot.ts';
import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import { tickrateOf } from '../../../../shared/game-constants.ts';
import { dropMassWorldDeaths, isPlayerKill, roundEndTick } from '../../../../shared/replay/kills.ts';
import { isOnTeam } from '../../../../shared/replay/players.ts';
import { inferSides, sideResolver } from '../../../../shared/replay/sides.ts';
import { syncVersion } from '../sync/build-sync.ts';

export type SyntheticTimeline = {
  /** What the app would have noted, had it seen the match live with the eyes of this player. */
  events: MatchEvent[];
  /**
   * Wall-clock ms of the first round's start, rounded to a whole number.
   */
  videoStartTime: number;
  /** From the first round's start to the last one's end. */
  durationSeconds: number;
  /** Final score. */
  ctScore: number;
  tScore: number;
  /** These three are missing when the demo doesn't know the player. */
  povSteamId?: string;
  povPlayerName?: string;
  /**
   * The side in the last round, which after a change of sides isn't the one the player began on.
   */
  playerTeam?: Side;
  sync: DemoSync;
};

type Score = { ctScore: number; tScore: number };

/**
 * Takes the earliest start and the latest end, so the rounds may come in any order. From tick
 * 1,000 to 7,400 at 64 ticks a second it is 100 seconds. Without rounds it is 0, as the minimum of
 * nothing would be Infinity.
 */
export function matchSeconds(summary: ArtifactSummary): number {
  const { rounds } = summary;
  const firstTick = Math.min(...rounds.map(({ startTick }) => startTick));
  return rounds.length === 0
    ? 0
    : (Math.max(...rounds.map(({ endTick }) => endTick)) - firstTick) / tickrateOf(summary);
}

/**
 * Gives a match without a recording the events and the clock of one, so that everything that works for a recorded match
 * works for it too. `endMs` is when it ended, in wall-clock ms.
 */
export function synthesizeTimeline(
  summary: ArtifactSummary,
  wantedPlayer: string | undefined,
  endMs: number,
): SyntheticTimeline {
  const tickrate = tickrateOf(summary);
  const rounds = summary.rounds.toSorted((a, b) => a.startTick - b.startTick);
  const durationSeconds = matchSeconds(summary);
  // Rounded once here, and all other times count from it, so events and sync anchors share one
  // origin.
  const videoStartTime = Math.round(endMs - durationSeconds * 1000);
  const firstTick = rounds[0]?.startTick ?? 0;
  // With a first tick of 1,000, tick 1,640 at 64 ticks a second lies 10 seconds after the start.
  // The result keeps its fraction: events round it, anchors don't.
  const wallMsOf = (tick: number) => videoStartTime + ((tick - firstTick) * 1000) / tickrate;

  const teams = new MatchTeams(summary);
  // A player without a name counts as unknown.
  const player = summary.players.find(({ steamId, name }) => steamId === wantedPlayer && name);
  const score = new TeamScore(teams);
  const events = rounds.flatMap((round): MatchEvent[] => {
    // Round time counts from the end of freeze time and stays 0 before it.
    const at = (tick: number) => ({
      timestamp: Math.round(wallMsOf(tick)),
      round: round.round,
      roundTimeSeconds: Math.max(0, Math.round((tick - round.freezeEndTick) / tickrate)),
    });
    // Round starts need a side even when the player is unknown or on no team, and then get CT.
    const playerTeam = (player && teams.sideOf(player.steamId, round)) ?? 'CT';
    const started: MatchEvent[] = [
      { type: 'roundStart', ...at(round.startTick), playerTeam, ...score.before(round) },
      { type: 'freezetimeEnd', ...at(Math.max(round.startTick, round.freezeEndTick)) },
    ];
    const fought = player ? fightsOf(summary, round, player.steamId, teams, at) : [];
    const { winner } = round;
    // A round without a winner gets no `roundEnd` and adds no point.
    const ended: MatchEvent[] = winner
      ? [{ type: 'roundEnd', ...at(roundEndTick(round)), winTeam: winner, ...score.after(round, winner) }]
      : [];
    // The final sort by time is stable, so events of the same moment keep this order: a
    // `clutchWin` stays ahead of the `roundEnd` it shares its tick with.
    return [...started, ...[...fought, ...bombEventsOf(summary, round, at)].toSorted(inTime), ...ended];
  });

  // By now the last round's win is counted, so `before(last)` gives the final score, by the sides
  // held in that round.
  const last = rounds.at(-1);
  return {
    events: events.toSorted(inTime),
    videoStartTime,
    durationSeconds,
    ...(last ? score.before(last) : { ctScore: 0, tScore: 0 }),
    ...(player && {
      povSteamId: player.steamId,
      povPlayerName: player.name,
      playerTeam: last && teams.sideOf(player.steamId, last),
    }),
    sync: {
      syncVersion,
      anchorSource: 'roundStart',
      roundOffset: 0,
      gsiLagMs: 0,
      tickrate,
      anchors: rounds.map(({ round, startTick }) => ({ round, tick: startTick, wallMs: wallMsOf(startTick) })),
      synthetic: true,
      quality: { grade: 'good', pairedEvents: 0, medianAbsMs: 0, p95AbsMs: 0 },
    },
  };
}

const inTime = (a: MatchEvent, b: MatchEvent) => a.timestamp - b.timestamp;

/** Who plays on which side in which round. */
class MatchTeams {
  private readonly summary: ArtifactSummary;
  private readonly sides: ReturnType<typeof inferSides>;
  private readonly sideOfTeam: ReturnType<typeof sideResolver>;

  constructor(summary: ArtifactSummary) {
    this.summary = summary;
    this.sides = inferSides(summary.players);
    this.sideOfTeam = sideResolver(this.sides.halfRounds, summary.players);
  }

  teamSide(teamNum: number, { round, knife }: ArtifactRound): Side {
    // Sides in a knife round can differ from those of the match, so they are looked up first.
    // Without an entry the team's usual side holds, with round 0 taken as round 1.
    const knifeSide = knife ? this.sides.knifeSideByTeamNum.get(teamNum) : undefined;
    return knifeSide ?? this.sideOfTeam(teamNum, Math.max(1, round));
  }

  sideOf(steamId: string | null, round: ArtifactRound): Side | undefined {
    // A null id, as of a death without an attacker, matches no player and so has no side.
    const player = this.summary.players.find((each) => each.steamId === steamId);
    return player && isOnTeam(player) ? this.teamSide(player.teamNum, round) : undefined;
  }

  playersOn(side: Side, round: ArtifactRound): string[] {
    return this.summary.players.map(({ steamId }) => steamId).filter((steamId) => this.sideOf(steamId, round) === side);
  }
}

/** Points go with the teams when they change sides; a knife round brings none. */
class TeamScore {
  /**
   * Keyed by team number, not by side. A team with 7 wins as T still has them as `ctScore` once it
   * plays CT.
   */
  private readonly wins = new Map<number, number>();
  private readonly teams: MatchTeams;

  constructor(teams: MatchTeams) {
    this.teams = teams;
  }

  before(round: ArtifactRound): Score {
    const winsOn = (side: Side) => this.wins.get(this.teamOn(side, round)) ?? 0;
    return { ctScore: winsOn('CT'), tScore: winsOn('T') };
  }

  after(round: ArtifactRound, winner: Side): Score {
    // Changes the total, so it must run once for each round, after that round's `before` has been
    // read for its start.
    const team = this.teamOn(winner, round);
    if (!round.knife) this.wins.set(team, (this.wins.get(team) ?? 0) + 1);
    return this.before(round);
  }

  private teamOn(side: Side, round: ArtifactRound) {
    // The teams are numbered 2 and 3: if 2 isn't on this side, 3 is.
    return this.teams.teamSide(2, round) === side ? 2 : 3;
  }
}

type Timing = (tick: number) => { timestamp: number; round: number; roundTimeSeconds: number };

/** The player's kills, assists and death, and the clutch that they led to. */
function fightsOf(
  { kills, players }: ArtifactSummary,
  round: ArtifactRound,
  me: string,
  teams: MatchTeams,
  at: Timing,
): MatchEvent[] {
  const side = teams.sideOf(me, round);
  if (!side) return [];
  // Can't be missing here: a side is found just for players in this same list.
  const playerName = players.find(({ steamId }) => steamId === me)!.name;
  const living = {
    own: new Set(teams.playersOn(side, round)),
    enemies: new Set(teams.playersOn(side === 'CT' ? 'T' : 'CT', round)),
  };
  const events: MatchEvent[] = [];
  let killCount = 0;
  // 0 also means that no clutch has begun, which limits a round to one.
  let clutchSize = 0;
  // Mass deaths go first, or a cleared field would look like the player's death or a clutch.
  const ofRound = dropMassWorldDeaths(kills.filter((kill) => kill.round === round.round));
  for (const kill of ofRound.toSorted((a, b) => a.tick - b.tick)) {
    const timing = at(kill.tick);
    const { weapon, victimSteamId } = kill;
    // Asked first, so that a player who kills himself gets a death and no kill.
    if (victimSteamId === me) events.push({ type: 'death', ...timing, playerName });
    else if (kill.attackerSteamId === me && isEnemyKill(kill, round, teams)) {
      killCount++;
      events.push({
        type: 'kill',
        ...timing,
        playerName,
        weapon,
        isHeadshot: kill.headshot,
        roundKillCount: killCount,
      });
      // Comes on top of the `kill`: the second kill adds one with a count of 2, the third one with
      // 3.
      if (killCount > 1) events.push({ type: 'multiKill', ...timing, playerName, killCount, weapon });
    } else if (kill.assisterSteamId === me) {
      events.push({ type: 'assist', ...timing, playerName, isFlashAssist: kill.assistedFlash ?? false });
    }
    // The victim is in one of the sets at most, and deleting from the other does nothing. This
    // runs for every death, whoever caused it, since any of them can leave the player alone.
    living.own.delete(victimSteamId);
    living.enemies.delete(victimSteamId);
    // Deaths at or after the round's end can't begin a clutch.
    const isOpen = kill.tick < roundEndTick(round);
    if (isOpen && !clutchSize && living.own.size === 1 && living.own.has(me) && living.enemies.size > 0) {
      // Keeps the number of enemies at the start, which the closing event repeats however many
      // have fallen since.
      clutchSize = living.enemies.size;
      events.push({ type: 'clutchStart', ...timing, playerName, enemiesAlive: clutchSize, clutchSize });
    }
  }
  // Without a winner a clutch has a start but no outcome.
  if (clutchSize && round.winner) {
    const type = round.winner === side ? 'clutchWin' : 'clutchLoss';
    events.push({ type, ...at(roundEndTick(round)), playerName, clutchSize });
  }
  return events;
}

/**
 * Comparing sides isn't enough: an attacker without a side is undefined, which differs from the
 * victim's side.
 */
const isEnemyKill = (kill: ArtifactKill, round: ArtifactRound, teams: MatchTeams) =>
  isPlayerKill(kill) && teams.sideOf(kill.attackerSteamId, round) !== teams.sideOf(kill.victimSteamId, round);

function bombEventsOf({ bomb = [], players }: ArtifactSummary, round: ArtifactRound, at: Timing): MatchEvent[] {
  // A summary without bomb data counts as one with no bomb events.
  return bomb
    .filter((event) => event.round === round.round)
    .flatMap(({ kind, tick, playerSteamId }): MatchEvent[] => {
      const playerName = players.find(({ steamId }) => steamId === playerSteamId)?.name;
      if (kind === 'planted') return [{ type: 'bombPlant', ...at(tick), playerName }];
      if (kind === 'defused') return [{ type: 'bombDefuse', ...at(tick), playerName }];
      // An explosion names no player, and other kinds are dropped.
      return kind === 'exploded' ? [{ type: 'bombExplode', ...at(tick) }] : [];
    });
}

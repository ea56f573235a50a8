/*
 * Collects a match in one pass over the recording. `extractMatch` builds a collector for each
 * subject and ties them to one `RecordingReader`: entity classes are matched with watchers, and
 * game events are held back until their tick is complete. At the end of a tick the state is
 * sampled first and the events are passed on after it. When the reader is through, the collectors
 * close what is still open at the last tick. The result still has its tables as rows and its
 * smokes without clouds, so callers grow the clouds and then write it.
 */
import { Blinds } from './match/blinds.ts';
import { Bodies } from './match/bodies.ts';
import { Bomb, bombEvents } from './match/bomb.ts';
import { Fights } from './match/fights.ts';
import { grenadeEvents, Grenades } from './match/grenades.ts';
import { GroundItems } from './match/ground-items.ts';
import { Infernos } from './match/infernos.ts';
import { MapEntities } from './match/map-entities.ts';
import { PlayerRows } from './match/player-rows.ts';
import { onATeam, Players, type Player } from './match/players.ts';
import { Rounds } from './match/rounds.ts';
import type { RowTable } from './match/row-table.ts';
import { Shots } from './match/shots.ts';
import { smokeEvents, Smokes, type RecordedSmoke } from './match/smokes.ts';
import { Weapons } from './match/weapons.ts';
import type { ExtractedPlayer, MatchExtract } from './match-extract.ts';
import type { EntityWatcher } from './recording/entities.ts';
import type { EntityClass } from './recording/entity-class.ts';
import type { GameEvent } from './recording/game-events.ts';
import { messageTypes, RecordingReader } from './recording/recording-reader.ts';

export type ExtractOptions = {
  tickStep: number;
  /**
   * Without an ID, or when no row was kept for it, the extract has no `povTicks` at all.
   */
  povSteamId?: string;
  /** Hears of each smoke as soon as it is gone, so that growing its cloud need not wait for the rest. */
  onSmokeEnded?: (smoke: RecordedSmoke) => void;
};

type Tables = 'ticks' | 'fightTicks' | 'povTicks' | 'shots';

/** The extract before it is written: tables are still rows, and clouds are not grown. */
export type RawExtract = Omit<MatchExtract, Tables | 'smokes'> &
  Record<'ticks' | 'fightTicks' | 'shots', RowTable> & { povTicks?: RowTable; smokes: RecordedSmoke[] };

/**
 * The lists serve twice, to ask the reader for the events and to build the keys of `tell`, so a
 * name added here is both read and passed on to `fights`.
 */
const fightEvents = ['player_death', 'player_hurt', 'other_death', 'item_pickup', 'defuser_pickup'];
/**
 * These skip the queue and reach `rounds` at once, which is why `tell` has no entry for them.
 */
const roundEvents = ['round_start', 'round_freeze_end', 'round_end'];

/** Reads a recording once and collects all that an artifact can learn only from it. */
export function extractMatch(
  path: string,
  { tickStep, povSteamId, onSmokeEnded = () => {} }: ExtractOptions,
): RawExtract {
  // These values stand until the server describes itself, and are spread into the result as they
  // are.
  const server = { mapName: '', tickrate: 64 };
  let lastTick = 0;
  const queued: GameEvent[] = [];

  // The handlers use `rows`, `rounds` and others that are declared further down. That works as
  // long as they are first called after those lines have run; a call from within the constructor
  // would throw.
  const reader: RecordingReader = new RecordingReader({
    wantedEvents: new Set([
      ...fightEvents,
      ...roundEvents,
      ...bombEvents,
      ...grenadeEvents,
      ...smokeEvents,
      'player_blind',
      'weapon_fire',
    ]),
    wantedMessages: new Set([messageTypes.fireBullets]),
    server({ mapName, tickIntervalS }) {
      server.mapName = mapName;
      // Rounding takes away what the division leaves behind: an interval of 0.015625 s gives 64.
      server.tickrate = Math.round(1 / tickIntervalS);
      rounds.tickIntervalS = tickIntervalS;
      rows.setTickrate(server.tickrate);
    },
    classKnown: (cls) => joinWatchers(watchersOf(cls)),
    message: (_, message) => shots.message(message),
    // They come before the state they led to: wait for the end of the tick.
    event: (event) => (roundEvents.includes(event.name) ? rounds.event(event) : queued.push(event)),
    tickEnded,
  });
  const players = new Players(reader);
  const weapons = new Weapons(reader);
  const bodies = new Bodies(reader);
  const rows = new PlayerRows(reader, { players, bodies, weapons }, { tickStep, povSteamId });
  const rounds = new Rounds(reader);
  const fights = new Fights(players, bodies, rows);
  // A shot counts as a fight, so `shots` reports the shooter to `rows`.
  const shots = new Shots(reader, { players, bodies, weapons }, (shooter, tick) => rows.markFight(shooter, tick));
  const blinds = new Blinds(players, bodies);
  const bomb = new Bomb(players, bodies, rows);
  const grenades = new Grenades(reader, players, bodies);
  const smokes = new Smokes(reader, players, onSmokeEnded);
  const infernos = new Infernos(reader, players);
  const groundItems = new GroundItems(reader, players);
  const mapEntities = new MapEntities(reader);

  // Chooses who follows the entities of a class. Undefined entries mean no interest and are
  // dropped by `joinWatchers`.
  function watchersOf(cls: EntityClass): (EntityWatcher | undefined)[] {
    switch (cls.name) {
      case 'CCSPlayerController':
        return [players.watchControllers(cls)];
      case 'CCSPlayerPawn':
        bodies.keepFields(cls);
        return [players.watchBodies(cls)];
      case 'CCSGameRulesProxy':
        return [rounds.watch(cls)];
      case 'CPlantedC4':
        return [bomb.watchPlanted(cls)];
      case 'CInferno':
        return [infernos.watch(cls)];
      case 'CSmokeGrenadeProjectile':
        // The same entity is first a grenade in flight and then a smoke, so both collectors follow
        // it.
        return [grenades.watch(cls), smokes.watch(cls)];
      default:
        // Weapons are known by their clip field and not by name, so classes that are not listed
        // here are found too. The carried bomb is one of them and has a further watcher.
        if (cls.hasField('m_iClip1')) {
          const carried = cls.name === 'CC4' ? bomb.watchCarried(cls) : undefined;
          return [weapons.watch(cls), groundItems.watch(cls), carried];
        }
        // Map entities get a class only when `grenades` has no use for it.
        return [grenades.watch(cls) ?? mapEntities.watch(cls)];
    }
  }

  // Each event that can be queued needs an entry here, or the call in `tickEnded` fails on an
  // undefined function.
  const tell: Record<string, (event: GameEvent, tick: number) => void> = {
    ...each(fightEvents, (event, tick) => fights.event(event, tick)),
    ...each(bombEvents, (event, tick) => bomb.event(event, tick)),
    ...each(grenadeEvents, (event, tick) => grenades.event(event, tick)),
    ...each(smokeEvents, (event, tick) => smokes.event(event, tick)),
    player_blind: (event, tick) => blinds.event(event, tick),
    weapon_fire: (event) => shots.event(event),
  };

  function tickEnded(tick: number) {
    lastTick = Math.max(lastTick, tick);
    // The bomb hears of a new round before the queued events of that tick, so they are already
    // counted to the new round.
    if (rounds.tickEnded()) bomb.roundStarted();
    // While the reader is lost the entities can't be relied on, so no rows or flights are sampled.
    // Events are still passed on.
    if (!reader.isLost) {
      rows.tickEnded(tick);
      grenades.tickEnded(tick);
    }
    for (const event of queued) tell[event.name]!(event, tick);
    // The array is emptied in place because the event handler keeps pushing to the same one. Left
    // full, it would tell old events again with a later tick.
    queued.length = 0;
    // These three come after the events, so that they end the tick knowing both its events and its
    // state.
    bomb.tickEnded(tick);
    shots.tickEnded(tick);
    blinds.tickEnded(tick);
  }

  reader.read(path);
  rows.finish();
  // This needs the final `lastTick`, so it can't happen before `read` returns. It also has to come
  // before `blinds.finish` below, which is given the effects of `grenades`.
  for (const part of [players, grenades, smokes, infernos, groundItems]) part.finish(lastTick);

  // Spreading `false` adds no key, which is how `povTicks` is left out when it has no rows.
  return {
    format: 1,
    ...server,
    lastTick,
    gaps: reader.gaps,
    players: players.roster.map(describe),
    weapons: weapons.names,
    loadouts: weapons.loadouts,
    roundStarts: rounds.starts,
    freezeEnds: rounds.freezeEnds,
    roundEnds: rounds.ends,
    ticks: rows.ticks,
    fightTicks: rows.fightTicks,
    ...(rows.povTicks.count > 0 && { povTicks: rows.povTicks }),
    shots: shots.table,
    kills: fights.kills,
    hurts: fights.hurts,
    blinds: blinds.finish(grenades.effects),
    bomb: bomb.events,
    breakables: fights.breakables,
    defuserPickups: fights.defuserPickups,
    grenades: grenades.flights,
    effects: grenades.effects,
    smokes: smokes.smokes,
    fireProjectiles: grenades.fireProjectiles,
    infernos: infernos.infernos,
    droppedItems: groundItems.items,
    doors: mapEntities.doors,
    props: mapEntities.props,
  };
}

/**
 * Puts one value under several names: `each(['a', 'b'], f)` gives `{ a: f, b: f }`.
 */
const each = <Value>(names: readonly string[], value: Value) => Object.fromEntries(names.map((name) => [name, value]));

/**
 * Someone who went from 2 to 3 and then left is listed with 3. Someone who never played for a team
 * gets 0.
 */
function describe({ steamId, name, isBot, teams, controlledBy }: Player): ExtractedPlayer {
  // Leaving the match ends on no team; what counts is the last one played for.
  const teamNum = teams.findLast((team) => onATeam(team.teamNum))?.teamNum ?? 0;
  return { steamId, name, isBot, teamNum, teams, controlledBy };
}

/**
 * Merges watchers into one that calls them in list order. None at all gives undefined and a single
 * one is returned as it is, without a wrapper.
 */
function joinWatchers(watchers: readonly (EntityWatcher | undefined)[]): EntityWatcher | undefined {
  const present = watchers.filter((watcher) => watcher !== undefined);
  if (present.length < 2) return present[0];
  return {
    // A watcher need not have all three handlers, hence the optional calls.
    created: (entity) => present.forEach((watcher) => watcher.created?.(entity)),
    updated: (entity) => present.forEach((watcher) => watcher.updated?.(entity)),
    removed: (entity) => present.forEach((watcher) => watcher.removed?.(entity)),
  };
}

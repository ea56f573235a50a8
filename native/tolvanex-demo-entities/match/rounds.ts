import type { RoundEnd, RoundMark } from '../match-extract.ts';
import type { EntityWatcher } from '../recording/entities.ts';
import type { Entity, EntityClass } from '../recording/entity-class.ts';
import type { GameEvent } from '../recording/game-events.ts';
import type { RecordingReader } from '../recording/recording-reader.ts';

/** The game's reasons for ending a round, as artifacts name them. */
const endReasons: Record<number, string> = {
  1: 'bomb_exploded',
  7: 'bomb_defused',
  8: 'ct_win',
  9: 't_win',
  10: 'round_draw',
  11: 'hostages_rescued',
  12: 'target_saved',
  13: 'hostages_not_rescued',
  16: 'game_commencing',
  17: 't_surrender',
  18: 'ct_surrender',
};

type Reader = Pick<RecordingReader, 'tick' | 'serverTick' | 'isLost'>;

/** An event and a counter tell of the same moment within this many ticks. */
const sameMomentTicks = 16;
const lateCountTicks = 64;

/**
 * Rounds start and end by events or, in newer recordings, only by counters of the game rules. Both are read;
 * whichever comes first counts.
 */
export class Rounds {
  readonly starts: RoundMark[] = [];
  readonly freezeEnds: RoundMark[] = [];
  readonly ends: RoundEnd[] = [];
  tickIntervalS = 1 / 64;
  private fields = { freeze: 0, warmup: 0, played: 0, starts: 0, ends: 0, winner: 0, reason: 0 };
  private rules: Entity | undefined;
  /** Ticks at which this was heard. */
  private starting: number | undefined;
  private goingLive: number | undefined;
  private ending: { tick: number; winner: number; reason: number } | undefined;
  private last: { starts: number; ends: number; freeze: number } | undefined;
  private readonly reader: Reader;

  constructor(reader: Reader) {
    this.reader = reader;
  }

  watch(cls: EntityClass): EntityWatcher {
    const keep = (name: string) => cls.keep(`m_pGameRules.${name}`);
    this.fields = {
      freeze: keep('m_bFreezePeriod'),
      warmup: keep('m_bWarmupPeriod'),
      played: keep('m_totalRoundsPlayed'),
      starts: keep('m_nRoundStartCount'),
      ends: keep('m_nRoundEndCount'),
      winner: keep('m_iRoundWinStatus'),
      reason: keep('m_eRoundWinReason'),
    };
    const follow = (rules: Entity) => this.follow(rules);
    return { created: follow, updated: follow };
  }

  event({ name, values }: GameEvent) {
    const { tick } = this.reader;
    if (name === 'round_start') this.starting = tick;
    else if (name === 'round_freeze_end') this.goingLive = tick;
    else if (name === 'round_end') this.ending = { tick, winner: Number(values.winner), reason: Number(values.reason) };
  }

  /**
   * Events come before the rules' new state, so both are put together here. After damage that may take a while: the
   * old state would give them to the round before. Says whether a round started.
   */
  tickEnded(): boolean {
    const { starting, goingLive, ending } = this;
    if (this.reader.isLost) return false;
    const started = starting !== undefined && this.add(this.starts, this.mark(starting));
    if (goingLive !== undefined) this.add(this.freezeEnds, this.mark(goingLive));
    if (ending) {
      const { tick, winner, reason } = ending;
      this.add(this.ends, { ...this.mark(tick), winner, reason: endReasons[reason] ?? null });
    }
    this.starting = undefined;
    this.goingLive = undefined;
    this.ending = undefined;
    return started;
  }

  private follow(rules: Entity) {
    this.rules = rules;
    const { fields, last } = this;
    const { tick } = this.reader;
    const { numbers } = rules;
    const now = {
      starts: numbers[fields.starts]!,
      ends: numbers[fields.ends]!,
      freeze: numbers[fields.freeze]!,
    };
    this.last = now;
    this.countLate(numbers[fields.played]!);
    // A recording that begins in the middle of a round has its start before its first tick.
    if (!last) this.starting = now.freeze === 0 ? undefined : tick;
    else {
      if (now.starts !== last.starts || (last.freeze === 0 && now.freeze !== 0)) this.starting ??= tick;
      if (last.freeze !== 0 && now.freeze === 0) this.goingLive ??= tick;
      if (now.ends !== last.ends) {
        this.ending ??= { tick, winner: numbers[fields.winner]!, reason: numbers[fields.reason]! };
      }
    }
  }

  /** Should the count of rounds follow its round's end a little later, it still belongs to that end. */
  private countLate(played: number) {
    const end = this.ends.at(-1);
    const age = end ? this.reader.tick - end.tick : Infinity;
    if (end && age <= lateCountTicks && played === end.totalRoundsPlayed + 1) end.totalRoundsPlayed = played;
  }

  private add<Mark extends RoundMark>(marks: Mark[], mark: Mark): boolean {
    const before = marks.at(-1);
    if (before && mark.tick - before.tick <= sameMomentTicks) return false;
    marks.push(mark);
    return true;
  }

  private mark(tick: number): RoundMark {
    const value = (field: number) => this.rules?.numbers[field] ?? 0;
    const serverTick = this.reader.serverTick - (this.reader.tick - tick);
    return {
      tick,
      gameTime: Number((serverTick * this.tickIntervalS).toFixed(4)),
      totalRoundsPlayed: value(this.fields.played),
      warmup: value(this.fields.warmup) !== 0,
      freeze: value(this.fields.freeze) !== 0,
    };
  }
}

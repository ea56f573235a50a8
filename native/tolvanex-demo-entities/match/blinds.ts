/*
 * Gathers blindings from two sources at once. Events fill one list with victim and attacker, while
 * the end of a tick compares flash times on the roster with those last stored and fills a second
 * list without attackers. At the end the event list wins if it holds anything; otherwise attackers
 * are matched to flash effects by tick.
 */
import type { MatchExtract } from '../match-extract.ts';
import type { GameEvent } from '../recording/game-events.ts';
import type { Bodies } from './bodies.ts';
import type { Players } from './players.ts';

type Blind = MatchExtract['blinds'][number];

/** A flash blinds on the tick it pops, or on the next. */
const popTicks = 1;

/** Who was blinded for how long. Recordings without the event show it by the bodies' flash time. */
export class Blinds {
  private readonly told: Blind[] = [];
  private readonly seen: Blind[] = [];
  private readonly durations = new Map<string, number>();
  private readonly players: Players;
  private readonly bodies: Bodies;

  constructor(players: Players, bodies: Bodies) {
    this.players = players;
    this.bodies = bodies;
  }

  event({ values }: GameEvent, tick: number) {
    const victim = this.players.ofSlot(values.userid);
    if (!victim) return;
    this.told.push({
      tick,
      attackerSteamId: this.players.ofSlot(values.attacker)?.steamId ?? null,
      victimSteamId: victim.steamId,
      duration: round(Number(values.blind_duration)),
    });
  }

  tickEnded(tick: number) {
    for (const { body, steamId } of this.players.roster) {
      const duration = body?.numbers[this.bodies.fields.flashDuration] ?? 0;
      const before = this.durations.get(steamId) ?? 0;
      if (duration === before) continue;
      // A fall to zero is stored too, so the next flash counts as a change even when it lasts as
      // long as the one before.
      this.durations.set(steamId, duration);
      if (duration > 0) {
        this.seen.push({ tick, attackerSteamId: null, victimSteamId: steamId, duration: round(duration) });
      }
    }
  }

  finish(effects: MatchExtract['effects']): Blind[] {
    if (this.told.length > 0) return this.told;
    const flashes = effects.filter(({ kind }) => kind === 'flash');
    for (const blind of this.seen) {
      const popped = flashes.filter(({ startTick }) => Math.abs(blind.tick - startTick) <= popTicks);
      // Two flashes within reach leave the attacker null: for a blind on tick 500 that means
      // starts from 499 to 501.
      if (popped.length === 1) blind.attackerSteamId = popped[0]!.throwerSteamId;
    }
    return this.seen;
  }
}

const round = (seconds: number) => Number(seconds.toFixed(4));

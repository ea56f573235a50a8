/*
 * Turns planting, defusing and exploding into entity changes and game events on the match's
 * writer. Before `plant` the bomb is the player's `c4` item, which that player must hold; `plant`
 * swaps it for a new entity kept in `planted`. The later steps change that entity until `clear`
 * removes it.
 */
import type { RecordedMatch } from './recorded-match.ts';
import { noHandle, placeValues, type RecordedPlayer } from './recorded-player.ts';
import type { Spawned } from './recording-writer.ts';

const site = 1;

/** The bomb from the first key press to its end. Times are up to the caller. */
export class BombInPlay {
  private planted: Spawned | undefined;
  private readonly match: RecordedMatch;

  constructor(match: RecordedMatch) {
    this.match = match;
  }

  beginPlant(player: RecordedPlayer) {
    this.match.writer.set(player.item('c4')!.entity, { m_bStartedArming: true });
    this.match.writer.event('bomb_beginplant', { userid: player.slot, site });
  }

  abortPlant(player: RecordedPlayer) {
    this.match.writer.set(player.item('c4')!.entity, { m_bStartedArming: false });
  }

  plant(player: RecordedPlayer) {
    const { writer } = this.match;
    const bomb = player.item('c4')!;
    player.leave(bomb);
    writer.remove(bomb.entity);
    // A planted bomb is an entity of another class with its own index, so the carried one is
    // removed first and its fields do not pass over.
    this.planted = writer.spawn('CPlantedC4', this.match.newIndex(), {
      ...placeValues(player.position),
      m_bBombTicking: true,
      m_hBombDefuser: noHandle,
    });
    this.match.setRules({ m_bBombPlanted: true });
    writer.event('bomb_planted', { userid: player.slot, site });
  }

  beginDefuse(player: RecordedPlayer) {
    this.set({ m_bBeingDefused: true, m_hBombDefuser: this.match.writer.handle(player.body) });
    this.match.writer.event('bomb_begindefuse', { userid: player.slot, haskit: player.hasKit });
  }

  abortDefuse() {
    this.set({ m_bBeingDefused: false, m_hBombDefuser: noHandle });
  }

  defuse(player: RecordedPlayer) {
    this.set({ m_bBombDefused: true, m_bBombTicking: false });
    this.match.writer.event('bomb_defused', { userid: player.slot, site });
  }

  explode(planter: RecordedPlayer) {
    this.set({ m_bHasExploded: true, m_bBombTicking: false });
    this.match.writer.event('bomb_exploded', { userid: planter.slot, site });
  }

  clear() {
    if (this.planted) this.match.writer.remove(this.planted);
    // Forgetting the entity keeps a second `clear` from removing it twice.
    this.planted = undefined;
  }

  /**
   * Without a planted bomb this does nothing, but the events of the calling methods are written
   * all the same.
   */
  private set(values: Record<string, number | boolean>) {
    if (this.planted) this.match.writer.set(this.planted, values);
  }
}

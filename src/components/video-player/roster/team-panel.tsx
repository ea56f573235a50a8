/*
 * Draws one team's column: a header with its name, a dot per player and the score, then a row for
 * each player. The rows arrive sorted and complete, and nothing is sampled here. The roster is
 * rebuilt as the match plays, so each row is memoized by content and is drawn again only when
 * something in it has changed.
 */
import { memo } from 'react';
import { weaponLabel } from '../../../shared/labels/weapon-label.ts';
import type { Side } from '../../../shared/records/basics.ts';
import { cx } from '../../kit/class-names.ts';
import { type RosterRow, sameRosterRow } from './build-roster.ts';

/**
 * Tested against names in the loadout, in any case and anywhere in the name. It must stay without
 * the g flag: test would then start from where the last match ended and miss some.
 */
const grenades = /grenade|flashbang|molotov|decoy/i;
const sides = {
  CT: { name: 'Counter-terrorists', shortName: 'CT', ink: 'text-side-ct-ink', fill: 'bg-side-ct' },
  T: { name: 'Terrorists', shortName: 'T', ink: 'text-side-t-ink', fill: 'bg-side-t' },
};

/**
 * The squares say nothing to a screen reader, so the whole is labelled as one picture.
 */
const Pips = ({ count, className }: { count: number; className: string }) => (
  <span className="flex gap-0.5" role="img" aria-label={count === 1 ? '1 grenade' : `${count} grenades`}>
    {Array.from({ length: count }, (_, i) => (
      <i key={i} className={cx('size-1 rounded-[1px]', className)} />
    ))}
  </span>
);

/**
 * Rows are new objects in each model, so memo's own comparison would never find two alike. A new
 * prop has to be added to the comparison below, or its changes won't show.
 */
const PlayerRow = memo(
  function PlayerRow({ row, hasEquip }: { row: RosterRow; hasEquip: boolean }) {
    // Health serves as the bar's width in percent, and being 0 for the dead it leaves their bar
    // empty.
    const { number, name, side, alive, isPov, health, money, weapon, loadout } = row;
    const { ink, fill } = sides[side];
    // A dead player's row turns grey and loses the line with weapon, grenades and money. The
    // number of the point of view keeps its own colour even then.
    return (
      <li className={cx('relative pt-1 pb-1.5', !alive && 'text-muted-foreground')}>
        <div className="flex items-baseline gap-1.5">
          <span className={cx('w-2.5 font-bold', isPov ? 'text-you-ink' : alive && ink)}>{number}</span>
          <span className={cx('min-w-0 flex-1 truncate', isPov && 'font-semibold')}>{name}</span>
          <span className={cx(alive && 'font-semibold')}>{alive ? health : 'Dead'}</span>
        </div>
        {alive && hasEquip && (
          <div className="flex items-center gap-2 pl-4 text-micro text-muted-foreground">
            <span className="min-w-0 flex-1 truncate">{weaponLabel(weapon)}</span>
            <Pips count={loadout?.filter((item) => grenades.test(item)).length ?? 0} className="bg-muted-foreground" />
            <span className="font-stretch-semi-condensed">${money.toLocaleString('en-US')}</span>
          </div>
        )}
        <span className="absolute inset-x-0 bottom-0 h-0.5 bg-border">
          <span className={cx('block h-full opacity-80', fill)} style={{ width: `${health}%` }} />
        </span>
      </li>
    );
  },
  (before, after) => before.hasEquip === after.hasEquip && sameRosterRow(before.row, after.row),
);

type TeamPanelProps = { side: Side; score: number; rows: readonly RosterRow[]; hasEquip: boolean; className: string };

/** One team at the moment on the board. */
export function TeamPanel({ side, score, rows, hasEquip, className }: TeamPanelProps) {
  const { name, shortName, ink, fill } = sides[side];
  // The dots show how many are alive, not who: with 3 of 5 alive the first three are full and the
  // last two faded, whichever players died.
  const alive = rows.filter((row) => row.alive).length;
  // The panel lies over the board, so it lets the pointer through to what is below.
  return (
    <section
      aria-label={name}
      data-board-cover={side === 'CT' ? 'roster' : 'rightRoster'}
      className={cx('pointer-events-none absolute top-0', className)}
    >
      <header className="flex h-7 items-center gap-2">
        <span className={cx('font-semibold whitespace-nowrap', ink)}>
          <span className="[@container(max-aspect-ratio:17/10)]:hidden">{name}</span>
          <span className="[@container(min-aspect-ratio:17/10)]:hidden">{shortName}</span>
        </span>
        <span className="flex gap-0.5" role="img" aria-label={`${alive} of ${rows.length} alive`}>
          {rows.map((row, i) => (
            <i key={row.steamId} className={cx('size-1.5 rounded-[1px]', fill, i >= alive && 'opacity-25')} />
          ))}
        </span>
        <span className="flex-1 text-right text-title font-stretch-semi-condensed">{score}</span>
      </header>
      <ul>
        {rows.map((row) => (
          <PlayerRow key={row.steamId} row={row} hasEquip={hasEquip} />
        ))}
      </ul>
    </section>
  );
}

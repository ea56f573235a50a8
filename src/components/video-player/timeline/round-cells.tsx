/*
 * Divides the bar into one cell for each round and draws two layers from them: results with
 * dividers, and numbers with the player's side. Both take the cells that roundCells makes and look
 * up the rest in the timeline by the timestamp of the round's start. Cells and timeline therefore
 * have to belong together.
 */
import { memo } from 'react';
import { cx } from '../../kit/class-names.ts';
import type { MatchTimeline } from './match-timeline.ts';
import { shownEntries } from './round-entries.ts';
import type { RoundFilter } from './round-filter.ts';

/**
 * The key is the timestamp of the round's start, which stays unique where a round number comes
 * twice. Place and width are in percent of the bar.
 */
export type RoundCell = { round: number; isKnifeRound: boolean; key: number; from: number; width: number };

/** The rounds side by side, each up to the next. */
export function roundCells({ entries }: Pick<MatchTimeline, 'entries'>): RoundCell[] {
  // A cell's width comes from its right neighbour, so the order by place has to be settled first.
  const shown = shownEntries(entries).toSorted((a, b) => a.positionPercentage - b.positionPercentage);
  return shown.flatMap(({ marker, positionPercentage, isKnifeRound }, i) => {
    // A round begun before the video is cut off at the left edge.
    const from = Math.max(0, positionPercentage);
    // Starts at 10 and 25 give a width of 15; the last round runs to 100.
    const width = Math.min(100, shown[i + 1]?.positionPercentage ?? 100) - from;
    // Nothing is left of a round that ends before the video, starts after it, or shares its start
    // with the next.
    return width > 0 ? { round: marker.round, isKnifeRound, key: marker.timestamp, from, width } : [];
  });
}

type CellsProps = {
  cells: readonly RoundCell[];
  timeline: MatchTimeline;
  currentKey: number | undefined;
  filter: RoundFilter;
};

/** Who won each round, along the line; the stronger divider is where the sides change. */
export const RoundCells = memo(({ cells, timeline, currentKey, filter }: CellsProps) =>
  cells.map(({ key, round, isKnifeRound, from, width }) => {
    // The knife round shows no result, even if one is stored under its number.
    const result = isKnifeRound ? undefined : timeline.results.get(round);
    return (
      <div
        key={key}
        className={cx(
          'absolute inset-y-0 border-l',
          timeline.switches.has(key) ? 'border-muted-foreground' : 'border-border/70',
          key === currentKey && 'bg-accent/60',
          !filter.isRoundFiltered(round) && 'opacity-40',
        )}
        style={{ left: `${from}%`, width: `${width}%` }}
      >
        <span className="absolute inset-x-0 top-10 border-t border-muted-foreground/50" />
        {result && (
          <span
            className={cx(
              'absolute right-px left-0 h-[3px]',
              result === 'win' ? 'top-[37px] bg-good/55' : 'top-[41px] bg-bad/55',
            )}
          />
        )}
      </div>
    );
  }),
);

const sideColors = { CT: 'bg-side-ct', T: 'bg-side-t' };

/** The rounds' numbers, and the side that the player was on. */
export const RoundAxis = memo(({ cells, timeline, currentKey }: Omit<CellsProps, 'filter'>) => {
  // Cells don't carry the side, so it is found again through the timestamp they have as their key.
  const sides = new Map(shownEntries(timeline.entries).map(({ marker }) => [marker.timestamp, marker.playerTeam]));
  return cells.map(({ key, round, isKnifeRound, from, width }) => {
    const side = sides.get(key);
    return (
      <span
        key={key}
        className={cx(
          'absolute top-0 h-full overflow-hidden pt-1 text-center text-micro/4 font-stretch-semi-condensed',
          key === currentKey ? 'font-bold text-foreground' : 'text-muted-foreground',
        )}
        style={{ left: `${from}%`, width: `${width}%` }}
      >
        {side && <i className={cx('absolute inset-x-0 top-0 h-0.5 opacity-60', sideColors[side])} />}
        {isKnifeRound ? 'K' : round}
      </span>
    );
  });
});

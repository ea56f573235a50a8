/*
 * Turns the timeline into cells, one for each round that has some width on the bar, and draws them
 * in two layers. The lines are a stretched SVG and the numbers are HTML, so text is not distorted.
 * Only the numbers depend on the current round; the lines can stay as they are when it changes, as
 * long as cells, timeline and filter are the same objects.
 */
import { memo } from 'react';
import { cx } from '../../kit/class-names.ts';
import type { MatchTimeline } from './match-timeline.ts';
import { shownEntries } from './round-entries.ts';
import type { RoundFilter } from './round-filter.ts';

/** A round from its start to that of the next, in percent. */
export type RoundCell = {
  /**
   * The timestamp of the round's start; the switches and the current round are looked up by it.
   */
  key: number;
  round: number;
  from: number;
  width: number;
  side?: 'CT' | 'T';
  result?: 'win' | 'loss';
  /** The player has changed sides. */
  switches: boolean;
  isKnifeRound: boolean;
};

export function roundCells({ entries, results, switches }: MatchTimeline): RoundCell[] {
  // Sorted by place, because each round ends where its right neighbour starts.
  const shown = shownEntries(entries).toSorted((a, b) => a.positionPercentage - b.positionPercentage);
  return shown.flatMap(({ marker, positionPercentage, isKnifeRound }, i) => {
    const { round, timestamp: key, playerTeam: side } = marker;
    // What lies before the video is cut off: a round from -5 to 10 is drawn from 0 with a width of
    // 10.
    const from = Math.max(0, positionPercentage);
    const width = Math.min(100, shown[i + 1]?.positionPercentage ?? 100) - from;
    const result = isKnifeRound ? undefined : results.get(round);
    // Rounds wholly outside the video have no width left and make no cell.
    return width > 0 ? { key, round, from, width, side, result, switches: switches.has(key), isKnifeRound } : [];
  });
}

/**
 * A single path for many pieces: from 10 with a width of 15 at height 38.5 gives M10 38.5h15.
 * Without spans the path is empty and draws nothing.
 */
const across = (y: number, spans: readonly { from: number; width: number }[]) =>
  spans.map(({ from, width }) => `M${from} ${y}h${width}`).join('');
/**
 * A divider at the left edge of each cell, down to 80, just short of the line for the sides.
 */
const down = (cells: readonly RoundCell[]) => cells.map(({ from }) => `M${from} 0V80`).join('');

type RoundLinesProps = { cells: readonly RoundCell[]; timeline: MatchTimeline; filter: RoundFilter };

/**
 * What runs along the bar: who won each round, the player's side, clutches and the planted bomb. A path for each kind
 * stretches with the bar, so that another width costs nothing.
 */
export const RoundLines = memo(({ cells, timeline, filter }: RoundLinesProps) => {
  // The filter takes away results only. Dividers, sides, clutches and the bomb stay for all
  // rounds.
  const shown = cells.filter(({ round }) => filter.isRoundFiltered(round));
  // A clutch of which only half is known has no length, so it gets at least 0.3 % to be seen. Lost
  // and open ones share a colour.
  const clutches = timeline.clutchSpans.map(({ startPct, endPct, outcome }) => ({
    from: startPct,
    width: Math.max(0.3, endPct - startPct),
    isWon: outcome === 'won',
  }));
  const bomb = timeline.postPlants.map(({ startPercent, endPercent }) => ({
    from: startPercent,
    width: endPercent - startPercent,
  }));
  // Later lines are painted over earlier ones. The list has the same length and order each time,
  // which is why its index can serve as the key.
  const lines = [
    { d: down(cells.filter(({ switches }) => !switches)), className: 'stroke-border/70' },
    { d: down(cells.filter(({ switches }) => switches)), className: 'stroke-muted-foreground' },
    { d: 'M0 40.5H100', className: 'stroke-muted-foreground/50' },
    {
      d: across(
        38.5,
        shown.filter(({ result }) => result === 'win'),
      ),
      className: 'stroke-good/55 stroke-3',
    },
    {
      d: across(
        42.5,
        shown.filter(({ result }) => result === 'loss'),
      ),
      className: 'stroke-bad/55 stroke-3',
    },
    {
      d: across(
        81,
        cells.filter(({ side }) => side === 'CT'),
      ),
      className: 'stroke-side-ct/60 stroke-2',
    },
    {
      d: across(
        81,
        cells.filter(({ side }) => side === 'T'),
      ),
      className: 'stroke-side-t/60 stroke-2',
    },
    {
      d: across(
        16.5,
        clutches.filter(({ isWon }) => isWon),
      ),
      className: 'stroke-good',
    },
    {
      d: across(
        16.5,
        clutches.filter(({ isWon }) => !isWon),
      ),
      className: 'stroke-muted-foreground',
    },
    { d: across(74, bomb), className: 'stroke-c4/75 stroke-2' },
  ];
  // The view box is 100 wide, so percentages are used as they are. It stretches without keeping
  // its proportions, and strokes that don't scale keep their thickness.
  return (
    <svg aria-hidden viewBox="0 0 100 102" preserveAspectRatio="none" className="absolute inset-0 size-full">
      {lines.map(({ d, className }, i) => (
        <path key={i} d={d} vectorEffect="non-scaling-stroke" className={className} />
      ))}
    </svg>
  );
});

type RoundNumbersProps = { cells: readonly RoundCell[]; currentKey: number | undefined };

/** The rounds' numbers under the track; the one that is on is marked. */
export const RoundNumbers = memo(({ cells, currentKey }: RoundNumbersProps) => {
  // Undefined while no cell has the current key; then nothing is highlighted.
  const current = cells.find(({ key }) => key === currentKey);
  return (
    <>
      {current && (
        <i
          className="absolute top-0 h-20 bg-accent/60"
          style={{ left: `${current.from}%`, width: `${current.width}%` }}
        />
      )}
      {cells.map(({ key, round, from, width, isKnifeRound }) => (
        <span
          key={key}
          className={cx(
            'absolute top-21 w-6 -translate-x-1/2 text-center text-micro/4 font-stretch-semi-condensed',
            key === currentKey ? 'font-bold text-foreground' : 'text-muted-foreground',
          )}
          style={{ left: `${from + width / 2}%` }}
        >
          {isKnifeRound ? 'K' : round}
        </span>
      ))}
    </>
  );
});

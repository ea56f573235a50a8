import { memo } from 'react';
import type { RoundFilter } from './round-filter.ts';
import { type MarkType, markShapes, type TrackMark } from './track-marks.ts';

const fills: Record<MarkType, string> = {
  kill: 'fill-good',
  headshot: 'fill-good',
  rapidKill: 'fill-good-fill',
  assist: 'fill-good/55',
  openingDuelWon: 'fill-good',
  death: 'fill-bad',
  openingDuelLost: 'fill-bad',
  note: 'fill-foreground',
  bombPlant: 'fill-c4',
  bombDefuse: 'fill-c4',
  bombExplode: 'fill-c4',
  clutchStart: 'fill-transparent',
  clutchWin: 'fill-transparent',
  clutchLoss: 'fill-transparent',
};
const hollowDeath = 'translate-x-[0.75px] fill-well stroke-bad stroke-[1.5]';

const isTraded = ({ marker }: TrackMark) => marker.type === 'death' && (marker.traded ?? marker.wasTraded ?? false);

type MarkProps = { mark: TrackMark; dimmed?: boolean; className?: string };

/** One mark, its middle at its place: the group around it is half a mark further left. */
function PlainMark({ mark, dimmed = false, className = '' }: MarkProps) {
  const { marker, percent } = mark;
  const { type } = marker;
  const { topPx, heightPx, widthPx } = markShapes[type];
  const x = `${percent}%`;
  // Drawn along its edge, a hollow mark would be larger than a filled one.
  const edgePx = isTraded(mark) ? 1.5 : 0;
  const shape = (
    <rect
      data-marker={type}
      x={x}
      y={topPx + edgePx / 2}
      width={widthPx - edgePx}
      height={heightPx - edgePx}
      rx={1}
      opacity={dimmed ? 0.15 : undefined}
      className={`${edgePx ? hollowDeath : fills[type]} ${className}`}
    />
  );
  if (type === 'headshot') {
    return (
      <>
        {shape}
        <rect x={x} y={topPx + 3} width={2} height={3} className="translate-x-0.5 fill-well" />
      </>
    );
  }
  return shape;
}

/** A new width makes new marks, most of them where they were. */
const Mark = memo(
  PlainMark,
  (before, after) =>
    before.mark.key === after.mark.key &&
    before.mark.percent === after.mark.percent &&
    before.dimmed === after.dimmed &&
    (before.mark.marker === after.mark.marker || after.mark.marker.type === 'rapidKill'),
);

type MarksProps = { marks: readonly TrackMark[]; filter: RoundFilter };

/** All marks of the track. They stay as they are while the pointer moves and the video plays. */
export const Marks = memo(({ marks, filter }: MarksProps) => {
  const byWidth = Map.groupBy(marks, ({ marker }) => markShapes[marker.type].widthPx);
  return Array.from(byWidth, ([widthPx, group]) => (
    <g key={widthPx} transform={`translate(${-widthPx / 2} 0)`}>
      {group.map((mark) => (
        <Mark key={mark.key} mark={mark} dimmed={!filter.isRoundFiltered(mark.marker.round)} />
      ))}
    </g>
  ));
});

/** How many kills a merged mark stands for. */
export const KillCounts = memo(({ marks }: { marks: readonly TrackMark[] }) =>
  marks.map(
    ({ key, marker, percent }) =>
      marker.type === 'rapidKill' && (
        <b
          key={key}
          className="absolute top-6.5 w-3.25 -translate-x-1/2 text-center text-micro/3.5 font-stretch-semi-condensed text-on-mark"
          style={{ left: `${percent}%` }}
        >
          {marker.killCount}
        </b>
      ),
  ),
);

/** The mark that the pointer takes: ringed, and above all others. */
export const NearMark = ({ mark }: { mark: TrackMark }) => (
  <g className="pointer-events-none" transform={`translate(${-markShapes[mark.marker.type].widthPx / 2} 0)`}>
    <Mark mark={mark} className="stroke-foreground stroke-1" />
  </g>
);

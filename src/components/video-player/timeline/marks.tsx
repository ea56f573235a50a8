import { memo } from 'react';
import { cx } from '../../kit/class-names.ts';
import type { RoundFilter } from './round-filter.ts';
import { markShapes, type TrackMark } from './track-marks.ts';

const colors: Record<TrackMark['marker']['type'], string> = {
  kill: 'bg-good',
  headshot: 'bg-good',
  rapidKill: 'bg-good-fill',
  assist: 'bg-good/55',
  openingDuelWon: 'bg-good rotate-45 scale-75',
  death: 'bg-bad',
  openingDuelLost: 'bg-bad rotate-45 scale-75',
  note: 'bg-foreground',
  bombPlant: 'bg-c4',
  bombDefuse: 'bg-c4',
  bombExplode: 'bg-c4',
  clutchStart: '',
  clutchWin: '',
  clutchLoss: '',
};

const isTraded = ({ marker }: TrackMark) => marker.type === 'death' && (marker.traded ?? marker.wasTraded ?? false);

/** One mark on the track. `near` draws it again, ringed and above all others. */
export function Mark({ mark, dimmed = false, near = false }: { mark: TrackMark; dimmed?: boolean; near?: boolean }) {
  const { marker, percent } = mark;
  const { topPx, heightPx, widthPx } = markShapes[marker.type];
  return (
    <i
      data-marker={marker.type}
      className={cx(
        'absolute rounded-[1px] not-italic',
        isTraded(mark) ? 'border-[1.5px] border-bad bg-well' : colors[marker.type],
        near ? 'z-20 outline-1 outline-foreground/95 ring-2 ring-board-bg/60' : 'z-10',
      )}
      style={{
        left: `calc(${percent}% - ${widthPx / 2}px)`,
        top: topPx,
        width: widthPx,
        height: heightPx,
        opacity: dimmed ? 0.15 : undefined,
      }}
    >
      {marker.type === 'headshot' && <span className="absolute inset-x-0.5 top-[3px] h-[3px] bg-well" />}
      {marker.type === 'rapidKill' && (
        <b className="block text-center text-micro/3.5 font-bold font-stretch-semi-condensed text-on-mark">
          {marker.killCount}
        </b>
      )}
    </i>
  );
}

type MarksProps = { marks: readonly TrackMark[]; filter: RoundFilter };

/** All marks of the track. They stay as they are while the pointer moves and the video plays. */
export const Marks = memo(({ marks, filter }: MarksProps) =>
  marks.map((mark) => <Mark key={mark.key} mark={mark} dimmed={!filter.isRoundFiltered(mark.marker.round)} />),
);

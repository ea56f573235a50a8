/*
 * Draws the player's rating as a lane of bars, one for each round, up from the middle line when
 * positive and down when negative. Heights are relative to the strongest round of the match, while
 * the card over a round shows its categories on a fixed scale, so those can be compared between
 * rounds. The header gives the average.
 */
import { cx } from '../../kit/class-names.ts';
import { HoverCard } from '../../kit/hover-card.tsx';
import type { RatingBar } from './bar-spans.ts';

/**
 * Ratings are fractions shown times 100 with one decimal: 0.034 becomes +3.4 and -0.05 becomes
 * −5.0. Zero has no sign.
 */
const written = (value: number) => `${value > 0 ? '+' : value < 0 ? '−' : ''}${Math.abs(value * 100).toFixed(1)}`;

/** How much of a category fills half of its bar. */
const fullCategory = 0.2;

const CategoryRow = ({ label, value }: { label: string; value: number }) => {
  // Each direction has half of the bar: 0.05 takes 12.5 %, and from 0.2 on the half is full. A
  // negative value starts at 50 minus its part, so that it ends in the middle.
  const part = Math.min(50, (Math.abs(value) / fullCategory) * 50);
  return (
    <div className="grid grid-cols-[88px_80px_36px] items-center gap-2">
      <span className="truncate">{label}</span>
      <span className="relative h-1.5 rounded-[2px] bg-muted">
        <i
          className={cx('absolute inset-y-0', value < 0 ? 'bg-bad' : 'bg-good')}
          style={{ width: `${part}%`, left: value < 0 ? `${50 - part}%` : '50%' }}
        />
      </span>
      <span className="text-right font-stretch-semi-condensed">{written(value)}</span>
    </div>
  );
};

/**
 * The current key is compared with the key of each bar, not with its round number.
 */
type RatingLaneProps = { ratings: readonly RatingBar[]; currentKey: number | undefined };

/** What each round of the player was worth to the team, as Leetify rates it. */
export function RatingLane({ ratings, currentKey }: RatingLaneProps) {
  // The floor keeps the division below from being by zero when each rating is 0 or there are none.
  // With a strongest rating of 0.2, one of 0.1 is 25 % high, half of its side.
  const most = Math.max(0.01, ...ratings.map(({ rating }) => Math.abs(rating)));
  // The mean over all bars, unrated rounds included as 0. With no bars it is NaN, but then nothing
  // is rated and a dash is shown.
  const total = ratings.reduce((sum, { rating }) => sum + rating, 0) / ratings.length;
  const isRated = ratings.some(({ rating }) => rating !== 0);
  return (
    <>
      <div className="mt-1 flex items-center justify-between pr-2 pl-3 text-micro text-muted-foreground">
        Impact
        <span className="font-stretch-semi-condensed">{isRated ? written(total) : '–'}</span>
      </div>
      <div className="mt-1 h-11 rounded-l-sm bg-well px-3">
        <p role="status" className="sr-only">
          {isRated
            ? 'Your Leetify rating for each round. Up helped your team, down cost it. Point at a round to see why.'
            : 'Leetify has no ratings for this match.'}
        </p>
        <div className="relative h-full">
          {ratings.map(({ key, round, rating, categories, startPercent, widthPercent }) => (
            <HoverCard
              key={key}
              side="top"
              card={
                <div className="grid gap-1">
                  <p className="font-semibold">
                    Round {round}: {written(rating)}
                  </p>
                  {categories.map((category) => (
                    <CategoryRow key={category.label} {...category} />
                  ))}
                </div>
              }
            >
              <span
                className="absolute inset-y-0 border-x border-transparent"
                style={{ left: `${startPercent}%`, width: `${widthPercent}%` }}
              >
                <i className="absolute inset-x-0 top-1/2 border-t border-muted-foreground/50" />
                <i
                  className={cx('absolute inset-x-0', key === currentKey ? 'bg-foreground' : 'bg-muted-foreground/60')}
                  style={{ [rating < 0 ? 'top' : 'bottom']: '50%', height: `${(Math.abs(rating) / most) * 50}%` }}
                />
              </span>
            </HoverCard>
          ))}
        </div>
      </div>
    </>
  );
}

/*
 * Lists the deaths of a match as rows to press and takes the video to just before the chosen one.
 * The rows come ready-made in `deaths`; the coach's verdicts are joined to them by id, the
 * attacker and weapon by death marker. A press marks the row, seeks, and hands the verdict, if
 * there is one, to `coachOverlay`. The only state held here is the id of the row pressed last.
 */
import { useMemo, useState } from 'react';
import { weaponLabel } from '../../../../shared/labels/weapon-label.ts';
import { cx } from '../../../kit/class-names.ts';
import { Empty } from '../../../kit/page-states.tsx';
import { Press } from '../../../kit/press.tsx';
import type { ReviewProps } from '../../review-parts.ts';
import { matchFights, povFights } from '../../timeline/demo-fights.ts';
import { panelParts } from '../panel-parts.ts';
import type { ClockLabel } from '../use-note-clock.ts';
import { gradeChips, gradeWords } from './coach-grades.ts';
import { coachOverlay } from './coach-overlay.ts';
import type { DeathItem } from './death-items.ts';

/** What led to a death is worth seeing, too. */
const leadSeconds = 3;

type DeathsTabProps = Pick<ReviewProps, 'match' | 'snapshot' | 'seek'> & {
  deaths: readonly DeathItem[];
  labelAt(seconds: number): ClockLabel;
};

/** Each death a click away, with the AI coach's grades where there are any. */
export function DeathsTab({ match, snapshot, seek, deaths, labelAt }: DeathsTabProps) {
  const review = panelParts.useCoachReview(match.path);
  const [openedId, setOpenedId] = useState<string>();
  // Gives a lookup from marker to fight, so the matching is done once for a match and snapshot and
  // not again with every press. Without fights from the snapshot it matches against an empty list.
  // The hooks have to stay above the early return below, since React needs the same ones in every
  // render.
  const fightOf = useMemo(() => matchFights(match.deathMarkers, povFights(snapshot)?.deaths ?? []), [match, snapshot]);
  if (deaths.length === 0) {
    return (
      <div className="min-h-0 flex-1 overflow-hidden p-3 text-base">
        <Empty title="No deaths">Every death of yours in this match would be a click away here.</Empty>
      </div>
    );
  }
  const open = ({ id, videoTime }: DeathItem) => {
    setOpenedId(id);
    // A death 2 seconds into the video would lead to -1, so the start of the video is the limit.
    seek(Math.max(0, videoTime - leadSeconds));
    const verdict = review?.verdicts.get(id);
    // Not awaited: the jump doesn't wait for the coach's answer. A death without a verdict leaves
    // the overlay's choice untouched.
    if (verdict) void coachOverlay.choose(match.path, verdict, panelParts.askExposure);
  };
  return (
    <div className="min-h-0 flex-1 overflow-y-auto">
      {review && (
        <p className="flex flex-wrap gap-x-3 border-b border-border px-3 py-2 text-muted-foreground">
          {gradeChips(review.counts).map((chip) => (
            <span key={chip}>{chip}</span>
          ))}
        </p>
      )}
      <ul aria-label="Deaths">
        {deaths.map((death) => {
          const { id, videoTime, marker } = death;
          const label = labelAt(videoTime);
          const fight = fightOf(marker);
          // Falsy without a review, and the row then shows the weapon. With a review, a missing
          // verdict and a verdict whose grade is null both count as 'ungraded'.
          const grade = review && (review.verdicts.get(id)?.grade ?? 'ungraded');
          return (
            <li key={id} className="border-b border-border">
              <Press
                onClick={() => open(death)}
                aria-current={id === openedId || undefined}
                className={cx(
                  'relative flex h-8 w-full items-center gap-2 px-3 text-left',
                  id === openedId
                    ? 'bg-hover before:absolute before:inset-y-0 before:left-0 before:w-0.5 before:bg-you'
                    : 'hover:bg-hover',
                )}
              >
                <span className="w-7 font-semibold font-stretch-semi-condensed">{label.round}</span>
                <span className="w-9 font-stretch-semi-condensed text-muted-foreground">{label.time}</span>
                <span className="min-w-0 flex-1 truncate">{fight?.attackerName ?? ''}</span>
                <span className="truncate text-muted-foreground">
                  {grade ? gradeWords[grade] : fight && weaponLabel(fight.weapon)}
                </span>
              </Press>
            </li>
          );
        })}
      </ul>
    </div>
  );
}

/*
 * Sorts the store's notices into bands by tone and draws a section for each band that has some.
 * While mounted it holds the store's timers and marks what it shows as seen, which also stops
 * noticeSummary from picking finished notices for the bar. Within a band the store's order is
 * kept.
 */
import { useEffect } from 'react';
import { Button } from '../kit/button.tsx';
import { cx } from '../kit/class-names.ts';
import { Count } from '../kit/marks.tsx';
import { Empty } from '../kit/page-states.tsx';
import { bandOf, type NoticeBand } from './notice.ts';
import { NoticeRow } from './notice-row.tsx';
import { notices, useNotices } from './notices.ts';

/**
 * The order here is the order on screen.
 */
const bands: { band: NoticeBand; title: string; dot: string }[] = [
  { band: 'needs', title: 'Needs you', dot: 'text-warning-ink' },
  { band: 'working', title: 'Working', dot: 'text-you-ink' },
  { band: 'done', title: 'Done', dot: 'text-good-ink' },
];

/** All notices, the most urgent first. Nothing leaves by itself while it is open. */
export function NoticeList({ go }: { go(address: string): void }) {
  const all = useNotices();
  // The effect hands back the release function as its cleanup. On unmount, if no other hold is
  // left, finished notices get their full time anew.
  useEffect(() => notices.hold(), []);
  // Marking replaces the array, so this runs once more; that second run finds nothing unseen and
  // sets nothing, which ends the cycle.
  useEffect(() => notices.markSeen(), [all]);
  if (all.length === 0) {
    return (
      <div className="p-3">
        <Empty title="No notices" />
      </div>
    );
  }
  return bands.map(({ band, title, dot }) => {
    const ofBand = all.filter((notice) => bandOf(notice) === band);
    if (ofBand.length === 0) return null;
    return (
      <section key={band} aria-label={`${title}, ${ofBand.length}`}>
        <h2 className="flex h-8 items-center gap-2 bg-muted pr-2 pl-3.5 font-semibold">
          <span className={cx('size-1.5 rounded-pill bg-current', dot)} />
          {title}
          <Count>{ofBand.length}</Count>
          <span className="flex-1" />
          {band === 'done' && (
            <Button look="quiet" size="small" onClick={() => notices.clearDone()}>
              Clear
            </Button>
          )}
        </h2>
        <ul>
          {ofBand.map((notice) => (
            <NoticeRow key={notice.key} notice={notice} go={go} />
          ))}
        </ul>
      </section>
    );
  });
}

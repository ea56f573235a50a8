/*
 * Sums up the notice store in one button and opens the whole list from it. The store's array goes
 * through noticeSummary, whose chosen notice gives the button its icon, title and rounded
 * percentage, so a progress of 0.456 reads 46%. The same notice is written to a status paragraph
 * outside the condition, which therefore stays in the page when there are no notices.
 */
import { useState } from 'react';
import { useNavigate } from 'react-router';
import { Button } from '../kit/button.tsx';
import { Tag } from '../kit/marks.tsx';
import { NoticeIcon } from '../kit/notice-line.tsx';
import { Popover } from '../kit/popover.tsx';
import { NoticeList } from './notice-list.tsx';
import { noticeSummary } from './notice-summary.ts';
import { useNotices } from './notices.ts';

/** The most urgent notice, and behind it the list of all. */
export function NoticeBar() {
  const all = useNotices();
  // Also keeps the popover in place when its last notice is dismissed, so the open list can show
  // its empty state.
  const [isOpen, setIsOpen] = useState(false);
  const navigate = useNavigate();
  const summary = noticeSummary(all);
  const notice = summary?.notice;
  return (
    <>
      {(isOpen || all.length > 0) && (
        <Popover
          label="Notices"
          align="center"
          className="w-108"
          open={isOpen}
          onOpenChange={setIsOpen}
          trigger={
            <Button look="quiet" size="small" className="max-w-100 gap-2! font-normal!">
              {notice && <NoticeIcon kind={notice.tone} />}
              <span className="truncate">{notice?.title ?? 'Notices'}</span>
              {notice?.progress !== undefined && (
                <span className="font-stretch-semi-condensed">{Math.round(notice.progress * 100)}%</span>
              )}
              {summary && summary.more > 0 && <Tag>{summary.more} more</Tag>}
            </Button>
          }
        >
          {(close) => (
            <NoticeList
              go={(address) => {
                // Closes the popover before the route changes.
                close();
                void navigate(address);
              }}
            />
          )}
        </Popover>
      )}
      <p role="status" className="sr-only">
        {notice && [notice.title, notice.detail].filter(Boolean).join('. ')}
      </p>
    </>
  );
}

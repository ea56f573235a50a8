/*
 * Draws the rail of links to the pages and marks the current one. The review link is special: the
 * last opened match is remembered, and the link leads back to it as long as the library list
 * contains it. Pointing at a link or focusing it already loads that page's view.
 */
import { useEffect } from 'react';
import { Link, useLocation } from 'react-router';
import { cx } from '../kit/class-names.ts';
import { Glyph } from '../kit/glyph.tsx';
import { idInAddress, reviewAddress } from './addresses.ts';
import { matchWithId, useLibraryVideos } from './library-lists.ts';
import { pageAt, type PageId, pageOf, pages } from './pages.ts';
import { remembered } from './window-memory.ts';

/**
 * Worked out once, when the module loads; the links keep the order of `pages`. An entry without a
 * view or an icon gets no link.
 */
const built = (Object.keys(pages) as PageId[]).filter((id) => pageOf(id).view && pageOf(id).icon);

const lastReview = remembered('tolvanex.last-review.v1', { videoId: '' });

/** From any page back to the match that was open last, while the library has it. */
function useReviewAddress() {
  const location = useLocation();
  // Undefined on other pages, which leaves the remembered match untouched.
  const openId = pageAt(location) === 'review' ? idInAddress(location.pathname) : undefined;
  // Stored after the render, not during it, and only when the id differs from the remembered one.
  useEffect(() => {
    if (openId && openId !== lastReview.get().videoId) lastReview.set({ videoId: openId });
  }, [openId]);
  const { videoId } = lastReview.use();
  // False for the empty starting id and while the list is still null, so the link points to a
  // match only once it has been found.
  const isThere = useLibraryVideos.useSelect((videos) => Boolean(videoId && videos && matchWithId(videos, videoId)));
  return isThere ? reviewAddress(videoId) : undefined;
}

/**
 * Without an `address` the link drops the parameters of the page's path: `/review/:id` would
 * become `/review`. With one, `isReturn` tells the target that this is a way back; home has its
 * own mark instead.
 */
function PageLink({ id, address }: { id: PageId; address?: string }) {
  const isCurrent = pageAt(useLocation()) === id;
  const { label, path, icon, view } = pageOf(id);
  return (
    <Link
      to={address ?? path.replace(/\/:.*/, '')}
      state={id === 'home' ? { home: true } : address && { isReturn: true }}
      aria-current={isCurrent ? 'page' : undefined}
      draggable={false}
      onPointerEnter={() => void view?.preload()}
      onFocus={() => void view?.preload()}
      className={cx(
        'relative flex h-12 shrink-0 flex-col items-center justify-center gap-1 text-micro/3 font-stretch-semi-condensed transition-colors hover:text-foreground focus-visible:-outline-offset-2',
        isCurrent
          ? 'font-medium text-foreground before:absolute before:inset-y-2 before:left-0 before:w-0.5 before:bg-current'
          : 'text-muted-foreground',
      )}
    >
      {icon && <Glyph icon={icon} size={18} />}
      {label}
    </Link>
  );
}

/** Every page that can be opened. */
export function NavRail() {
  // Asked for here and not in `PageLink`, so the rail tracks the last match once, for the review
  // link alone.
  const reviewed = useReviewAddress();
  return (
    <nav aria-label="Pages" className="flex flex-col overflow-y-auto border-r border-border [scrollbar-width:none]">
      {built.map(
        (id) => !pageOf(id).atFoot && <PageLink key={id} id={id} address={id === 'review' ? reviewed : undefined} />,
      )}
      <span className="flex-1" />
      {built.map((id) => pageOf(id).atFoot && <PageLink key={id} id={id} />)}
    </nav>
  );
}

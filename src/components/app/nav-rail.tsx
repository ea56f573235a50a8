import { Link, useLocation } from 'react-router';
import { cx } from '../kit/class-names.ts';
import { Glyph } from '../kit/glyph.tsx';
import { pageAt, type PageId, pageOf, pages } from './pages.ts';

const built = (Object.keys(pages) as PageId[]).filter((id) => pageOf(id).view && pageOf(id).icon);

function PageLink({ id }: { id: PageId }) {
  const isCurrent = pageAt(useLocation()) === id;
  const { label, path, icon, view } = pageOf(id);
  return (
    <Link
      to={path.replace(/\/:.*/, '')}
      state={id === 'home' ? { home: true } : undefined}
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
export const NavRail = () => (
  <nav aria-label="Pages" className="flex flex-col overflow-y-auto border-r border-border [scrollbar-width:none]">
    {built.map((id) => !pageOf(id).atFoot && <PageLink key={id} id={id} />)}
    <span className="flex-1" />
    {built.map((id) => pageOf(id).atFoot && <PageLink key={id} id={id} />)}
  </nav>
);

/*
 * Shows the settings page named in the address beside links to all of them. The id from the route
 * is looked up in settingsSections, and the view found there is drawn inside an error boundary and
 * a Suspense. Pointing at a link preloads its view. The boundary takes the id as its reset key.
 */
import { Suspense } from 'react';
import { Link, Navigate, useParams } from 'react-router';
import { ViewErrorBoundary } from '../app/view-error-boundary.tsx';
import { cx } from '../kit/class-names.ts';
import { settingsSections } from './sections.ts';

export function SettingsPage() {
  const { section: id } = useParams();
  const section = settingsSections.find((known) => known.id === id);
  // Covers both a missing and an unknown id, and leads to the first section. With replace the bad
  // address leaves the history, so Back doesn't return to it.
  if (!section) return <Navigate to={`/settings/${settingsSections[0]?.id}`} replace />;
  // Needs a capital letter, or JSX would take it for an HTML element.
  const { view: View } = section;
  return (
    <div className="grid grid-cols-[204px_minmax(0,1fr)] bg-card">
      <nav aria-label="Settings" className="overflow-y-auto border-r border-border px-2 py-3">
        {settingsSections.map(({ id: other, label, view }) => (
          <Link
            key={other}
            to={`/settings/${other}`}
            replace
            draggable={false}
            aria-current={other === id ? 'page' : undefined}
            onPointerEnter={() => void view.preload()}
            className={cx(
              'flex h-7 items-center rounded-sm px-2 transition-colors',
              other === id ? 'bg-accent font-medium text-foreground' : 'text-muted-foreground hover:bg-hover',
            )}
          >
            {label}
          </Link>
        ))}
      </nav>
      <div className="overflow-y-auto">
        <div className="mx-auto w-180 max-w-[calc(100%-24px)] py-6">
          <ViewErrorBoundary label={`settings-${id}`} resetKey={id}>
            <Suspense>
              <View />
            </Suspense>
          </ViewErrorBoundary>
        </div>
      </div>
    </div>
  );
}

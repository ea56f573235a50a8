import { Suspense, useEffect, useState } from 'react';
import { Navigate, Route, Routes, useLocation } from 'react-router';
import { notices } from '../notices/notices.ts';
import { idInAddress } from './addresses.ts';
import { MatchList, pageAt, type PageId, pageOf, pages } from './pages.ts';
import { ViewErrorBoundary } from './view-error-boundary.tsx';

const home = <Navigate to="/review" state={{ home: true }} replace />;

function NotBuilt({ label }: { label: string }) {
  useEffect(() => {
    notices.info(`${label} isn't part of this version yet`, { key: 'not-built' });
  }, [label]);
  return home;
}

function PageView({ id }: { id: PageId }) {
  const { pathname } = useLocation();
  const { label, view: View } = pageOf(id);
  if (!View) return <NotBuilt label={label} />;
  return (
    <ViewErrorBoundary label={id} resetKey={pathname}>
      <div className="grid min-w-0 flex-1 grid-cols-[minmax(0,1fr)] grid-rows-[minmax(0,1fr)]">
        <View />
      </div>
    </ViewErrorBoundary>
  );
}

/** Home and review page lie beside the match list, or under it. */
function ReviewArea() {
  const location = useLocation();
  const id = pageAt(location) ?? 'home';
  // A match of the list may be clicked at any time.
  useEffect(() => void pages.review.view.preload(), []);
  const room = !idInAddress(location.pathname) && <div className="w-73 shrink-0 border-r border-border bg-card" />;
  return (
    <>
      <ViewErrorBoundary label="match-list">
        <Suspense fallback={room}>
          <MatchList />
        </Suspense>
      </ViewErrorBoundary>
      {/* Magnified, a match scrolls sideways before its parts lie over each other. */}
      <div className="flex min-w-199 flex-1 overflow-x-clip">
        <PageView id={id} />
      </div>
    </>
  );
}

const pageRoutes = (Object.keys(pages) as PageId[])
  .filter((id) => id !== 'home' && id !== 'review')
  .map((id) => <Route key={id} path={pageOf(id).path} element={<PageView id={id} />} />);

/** The page of the address. While the code of the next one loads, the last one stays. */
export function PageArea() {
  const asked = useLocation();
  const [shown, setShown] = useState(asked);
  const { view } = pageOf(pageAt(asked) ?? 'home');
  const isLoaded = !view || view.isLoaded();
  if (isLoaded && shown !== asked) setShown(asked);
  useEffect(() => {
    if (isLoaded) return undefined;
    let isLeft = false;
    void view?.preload().then(() => !isLeft && setShown(asked));
    return () => {
      isLeft = true;
    };
  }, [asked, view, isLoaded]);
  return (
    <Suspense>
      <Routes location={shown}>
        <Route path={pages.review.path} element={<ReviewArea />} />
        {pageRoutes}
        <Route path="*" element={home} />
      </Routes>
    </Suspense>
  );
}

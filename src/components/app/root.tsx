/*
 * Nests the app frame inside an error boundary, the query client and a hash router, so all three
 * are ready for it. Resetting the boundary reloads the whole page.
 */
import { QueryClientProvider } from '@tanstack/react-query';
import { HashRouter } from 'react-router';
import { AfterPaint } from './after-paint.tsx';
import { AppFrame } from './app-frame.tsx';
import { queryClient } from './rpc/procedures.ts';
import { screen } from './screen.tsx';
import { ViewErrorBoundary } from './view-error-boundary.tsx';

const Tooltips = screen(async () => (await import('../kit/tooltips.tsx')).Tooltips);
const DropZone = screen(async () => (await import('../library/import/drop-zone.tsx')).DropZone);

/**
 * Tooltips and drop zone stand outside the router, so its hooks would throw in them, but inside
 * the query client.
 */
export const Root = () => (
  <ViewErrorBoundary label="app" onReset={() => location.reload()}>
    <QueryClientProvider client={queryClient}>
      {/* A playing video keeps React busy: a match opened as a transition would wait for seconds. */}
      <HashRouter useTransitions={false}>
        <AppFrame />
      </HashRouter>
      <AfterPaint>
        <Tooltips />
        <DropZone />
      </AfterPaint>
    </QueryClientProvider>
  </ViewErrorBoundary>
);

import { QueryClientProvider } from '@tanstack/react-query';
import { HashRouter } from 'react-router';
import { Tooltips } from '../kit/tooltips.tsx';
import { AppFrame } from './app-frame.tsx';
import { queryClient } from './rpc/procedures.ts';
import { ViewErrorBoundary } from './view-error-boundary.tsx';

export const Root = () => (
  <ViewErrorBoundary label="app" onReset={() => location.reload()}>
    <QueryClientProvider client={queryClient}>
      <HashRouter>
        <AppFrame />
      </HashRouter>
      <Tooltips />
    </QueryClientProvider>
  </ViewErrorBoundary>
);

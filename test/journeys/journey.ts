import { test } from 'vitest';
import { createPretendPc } from '../pretend/pretend-pc.ts';
import { BrowserApp } from './browser-app.ts';

/** A test with a pretend PC and the app on it, not opened yet. It fails when the app reports an error. */
export const journey = test
  // oxlint-disable-next-line no-empty-pattern -- vitest reads from here which fixtures this one needs
  .extend('pc', async ({}, { onCleanup }) => {
    const pc = await createPretendPc();
    onCleanup(() => pc.remove());
    return pc;
  })
  .extend('app', async ({ pc }, { onCleanup }) => {
    const app = new BrowserApp(pc);
    onCleanup(() => app.close());
    return app;
  });

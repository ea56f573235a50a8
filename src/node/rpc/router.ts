/*
 * Joins the routers into one, whose keys become the first part of each procedure's path, such as
 * `notes.save`. A router must be entered here before the window can reach it.
 */
import { analyticsRouter } from './analytics.ts';
import { appRouter } from './app.ts';
import { demoRouter } from './demo.ts';
import { diskRouter } from './disk.ts';
import { gsiRouter } from './gsi.ts';
import { leetifyRouter } from './leetify.ts';
import { libraryRouter } from './library.ts';
import { mapsRouter } from './maps.ts';
import { notesRouter } from './notes.ts';
import { settingsRouter } from './settings.ts';
import { router } from './trpc.ts';
import { videoRouter } from './video.ts';

/** Every procedure that the window can call, one file a namespace. */
export const procedures = router({
  analytics: analyticsRouter,
  app: appRouter,
  demo: demoRouter,
  disk: diskRouter,
  gsi: gsiRouter,
  leetify: leetifyRouter,
  library: libraryRouter,
  maps: mapsRouter,
  notes: notesRouter,
  settings: settingsRouter,
  video: videoRouter,
});

/**
 * A client needs only this type to know the paths, inputs and results, so it can be imported
 * without loading the main process's code.
 */
export type Procedures = typeof procedures;

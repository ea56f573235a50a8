/*
 * Offers the settings store to callers of the router. `get` is a subscription that follows
 * `settingsUpdated` and reads through `getSettings`, while the mutations hand checked input, a
 * folder prompt or an FFmpeg check to the context's services.
 */
import { z } from 'zod';
import type { Settings } from '../../shared/records/settings.ts';
import { verifyFfmpeg } from '../services/media/verify-ffmpeg.ts';
import { followState } from './follow.ts';
import { procedure, router } from './trpc.ts';

/** Any of the keys; each replaces what the record holds under it. */
const changes = z.custom<Settings>(
  (value) => typeof value === 'object' && value !== null && !Array.isArray(value),
  'settings are a record',
);

/**
 * For `save`, `{}` passes, while null and `[]` are refused before `setSettings` runs.
 */
export const settingsRouter = router({
  get: procedure.subscription((call) => followState(call, 'settingsUpdated', () => call.ctx.settings.getSettings())),
  save: procedure.input(changes).mutation(({ ctx, input }) => ctx.settings.setSettings(input)),
  removeKey: procedure.input(z.string().min(1)).mutation(({ ctx, input }) => ctx.settings.removeKey(input)),
  selectFolder: procedure.mutation(({ ctx }) => ctx.shell.pickFolder('Choose a folder')),
  verifyFfmpeg: procedure.mutation(({ ctx }) => verifyFfmpeg(ctx.ffmpegPath)),
});

/*
 * Reads the sidecar file beside a video and picks two things from it for the window.
 */
import { z } from 'zod';
import { sidecarPathOf } from '../../shared/media-paths.ts';
import type { Sidecar } from '../../shared/records/sidecar.ts';
import { readJson } from '../services/storage/files/update-json.ts';
import { wholePath } from './inputs.ts';
import { procedure, router } from './trpc.ts';

export const leetifyRouter = router({
  /** What Leetify had to say when the match was saved. */
  getSnapshot: procedure.input(z.object({ videoPath: wholePath })).query(async ({ input }) => {
    const sidecar = await readJson<Sidecar>(sidecarPathOf(input.videoPath));
    // A sidecar that is missing, or lacks one of these parts, gives null in that field and leaves
    // the other as it is.
    return {
      snapshot: sidecar?.leetify ?? null,
      povPlayerSteamId: sidecar?.matchContext?.povPlayerSteamId ?? null,
    };
  }),
});

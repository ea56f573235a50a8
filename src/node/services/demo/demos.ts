import type { DemoSnapshot } from '../../../shared/records/demo-snapshot.ts';
import type { Sidecar } from '../../../shared/records/sidecar.ts';
import { sidecarPathOf } from '../../../shared/media-paths.ts';
import { readJson } from '../storage/files/update-json.ts';

/** The demos of the library's matches: where they come from, and how they are tied to the videos. */
export class Demos {
  /** Null for a video without a demo, or without a match beside it. */
  async getSnapshot(videoPath: string): Promise<DemoSnapshot | null> {
    const sidecar = await readJson<Sidecar>(sidecarPathOf(videoPath));
    return sidecar?.demo ?? null;
  }
}

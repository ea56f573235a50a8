/*
 * Turns the events snapshot of a save job into the JSON sidecar of its output video. The
 * snapshot's events and round calibration go through onVideoClock with the clock of the job's
 * parts, and the rest is merged with the job's metadata. A missing or unreadable snapshot still
 * gives a sidecar, with no events to place.
 */
import { sidecarPathOf } from '../../../../shared/media-paths.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import type { AppLog } from '../../logging/app-log.ts';
import { readJson } from '../../storage/files/update-json.ts';
import { setDamagedFileAside, writeFileSafely } from '../../storage/files/write-file.ts';
import { type ExtractionJob, partsOf } from './extraction-job.ts';
import { clockOfParts, cutsBetween, onVideoClock } from './video-clock.ts';

/** Puts the match's live events beside its video, as the sidecar that everyone else adds to. */
export async function writeMatchSidecar(job: ExtractionJob, audioOnly: boolean, log: AppLog): Promise<void> {
  const path = sidecarPathOf(job.outputFile);
  // The damaged file is moved away before the new one is written to the same path. If that move
  // fails too, the error ends the function and nothing is written.
  const earlier = await readJson<Sidecar>(path).catch(async (error) => {
    log.warn(`Kept the unreadable ${path} as ${await setDamagedFileAside(path)}:`, error);
    return null;
  });
  // Written before the app was cut off: the player may have added notes since.
  if (earlier?.metadata?.id === job.id) return;

  const { events = [], roundCalibration, ...live } = await readLiveEvents(job.snapshotPath, log);
  const parts = partsOf(job);
  const videoCuts = cutsBetween(parts);
  // Order matters here, as later keys win: the snapshot may replace schemaVersion and notes, but
  // not the job's metadata or videoStartTime.
  const sidecar: Sidecar = {
    schemaVersion: 2,
    notes: [],
    ...live,
    ...onVideoClock({ events, roundCalibration }, clockOfParts(parts)),
    metadata: job.metadata,
    videoStartTime: job.videoStartTime,
    ...(videoCuts.length > 0 && { videoCuts }),
  };
  if (audioOnly) sidecar.audioOnly = true;
  await writeFileSafely(path, JSON.stringify(sidecar, null, 2));
  log.info(`Moved game events to ${path}`);
}

async function readLiveEvents(path: string, log: AppLog): Promise<Partial<Sidecar>> {
  try {
    const found = await readJson<Partial<Sidecar>>(path);
    if (!found) log.warn('Events snapshot not found, nothing to move');
    return found ?? {};
  } catch (error) {
    log.error('Failed to move events file:', error);
    return {};
  }
}

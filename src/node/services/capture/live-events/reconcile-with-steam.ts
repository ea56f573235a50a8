/*
 * Fills in a match's stored events from the Steam timeline kept under the same recording root. It
 * finds the timeline match that fits the session's map and time, then merges it into the events
 * file and notes the counts. When no match fits, the file is left as it is.
 */
import { dirname } from 'node:path';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import type { AppLog } from '../../logging/app-log.ts';
import { updateJsonLocked } from '../../storage/files/update-json.ts';
import { mergeMatchWindows, readSteamTimelines } from '../recovery/steam-timelines.ts';
import { eventsFromTimeline } from '../recovery/timeline-events.ts';
import type { ExtractionJob } from '../save/extraction-job.ts';
import { reconcileEvents } from './reconcile-events.ts';
import { pickTimelineMatch } from './timeline-match.ts';

type Needs = { now(): number; log: AppLog };

/** Completes the file of a match's live events with what Steam noted beside its recording. */
export async function reconcileWithSteam(
  eventsPath: string,
  { metadata, session, videoFolder }: Pick<ExtractionJob, 'metadata' | 'session' | 'videoFolder'>,
  { now, log }: Needs,
) {
  // The video folder lies two levels down, so root/video/clip leads back to root.
  const recordingRoot = dirname(dirname(videoFolder));
  const window = { startMs: session.gameStartTime, endMs: session.gameEndTime };
  const matches = mergeMatchWindows(await readSteamTimelines(recordingRoot));
  const match = pickTimelineMatch(matches, { map: metadata.mapName || null, ...window });
  if (!match) {
    log.info("Steam's timeline doesn't have this match");
    return;
  }
  await updateJsonLocked<Sidecar>(eventsPath, (current) => {
    if (!current) return null;
    // The times pass through unchanged, as the window they are compared with is in wall-clock ms
    // too. The fallback name 'You' is the one LiveEvents uses; with another one, kills and deaths
    // of an unnamed player would not match their live counterparts.
    const { events: timeline } = eventsFromTimeline(match, (ms) => ms, current.matchContext?.povPlayerName ?? 'You');
    // Works on the events as they stand inside the update, not on a copy read before it.
    const { events, counts } = reconcileEvents(current.events, timeline, window);
    log.info(`Steam's timeline added ${counts.addedEvents} of ${counts.sourceEvents} events`);
    return { ...current, events, eventReconciliation: { source: 'steamTimeline', reconciledAt: now(), ...counts } };
  });
}

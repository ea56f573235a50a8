/*
 * Turns a file's facts and its sidecar into the entry that the library lists. The player's name is
 * settled first, since the markers depend on it, and the round markers in turn serve to repair the
 * score. Larger parts of the sidecar, such as the render and the coaching, are cut down to chosen
 * fields.
 */
import type { LibraryVideo } from '../../../../shared/records/library.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import { demoSummaryOf } from '../../../../shared/replay/demo-stamps.ts';
import { guessPovPlayerName, ownNameTest } from '../sidecar/pov-player.ts';
import { repairScore } from './final-score.ts';
import { matchMarkers } from './match-markers.ts';

type VideoFacts = Pick<LibraryVideo, 'path' | 'name' | 'size' | 'created' | 'youtubeVideoId'>;

/** A match as the library lists it. `sidecar` as it was loaded, with its events repaired. */
export function libraryVideoOf(video: VideoFacts, sidecar: Sidecar): LibraryVideo {
  const { events, matchContext, povRender, coaching, coachStudent, leetify, audioOnly, demoOnly } = sidecar;
  const povPlayerName = guessPovPlayerName(sidecar);
  // The name test decides whose events count as the player's own, so a wrongly guessed name would
  // give another player's markers.
  const markers = matchMarkers(events, ownNameTest(sidecar.demo, povPlayerName));
  const stored = sidecar.metadata;
  // Without stored metadata there is no score to repair, and the file's creation time stands in
  // for that of the match.
  const metadata = stored
    ? repairScore(stored, { starts: markers.roundMarkers, results: markers.roundResultMarkers })
    : { id: '', mapName: '', ctScore: 0, tScore: 0, timestamp: video.created };
  // An entry with sound only has no picture left, so its render isn't listed. A demo with a render
  // that still counts isn't listed as `demoOnly`; `onImport` then keeps that fact.
  const hasRender = povRender !== undefined && !audioOnly;
  // The order matters: what follows the spread of `video` replaces it, and the sidecar's YouTube
  // id goes before the file's own.
  return {
    ...video,
    id: metadata.id ?? '',
    metadata,
    ...markers,
    youtubeVideoId: sidecar.youtubeVideoId ?? video.youtubeVideoId,
    reviewProgress: sidecar.reviewProgress,
    videoStartTime: sidecar.videoStartTime,
    roundCalibration: sidecar.roundCalibration,
    povPlayerName,
    povPlayerSteamId: matchContext?.povPlayerSteamId,
    demo: demoSummaryOf(sidecar.demo),
    audioOnly,
    demoOnly: demoOnly && !hasRender ? true : undefined,
    povRender: hasRender
      ? {
          steamId: povRender.steamId,
          playerName: povRender.playerName,
          renderedAt: povRender.renderedAt,
          segments: povRender.segments,
          fps: povRender.fps,
          onImport: demoOnly === true,
        }
      : undefined,
    proMatch: sidecar.proMatch,
    coaching: coaching && { role: coaching.role, linkId: coaching.linkId, transferId: coaching.transferId },
    coachStudent: coachStudent && { linkId: coachStudent.linkId },
    compression: sidecar.compression,
    leetifyStats: leetify?.povPlayerStats ?? undefined,
  };
}

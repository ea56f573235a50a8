import { useQuery } from '@tanstack/react-query';
import { useDeferredValue, useMemo } from 'react';
import type { ArtifactKill } from '../../../shared/records/artifact.ts';
import type { DemoSnapshot } from '../../../shared/records/demo-snapshot.ts';
import type { LibraryVideo } from '../../../shared/records/library.ts';
import { videoSrcOf } from '../../../shared/media-paths.ts';
import { procedures } from '../../app/rpc/procedures.ts';
import { allEvents } from './event-filters.ts';
import { jumpTargets } from './jump-targets.ts';
import { matchTimeline } from './match-timeline.ts';
import { noteMarkers } from './note-markers.ts';
import { useLeetifyFigures } from './use-leetify.ts';

type Input = {
  match: LibraryVideo;
  snapshot: DemoSnapshot | undefined;
  kills: readonly ArtifactKill[] | undefined;
  durationSeconds: number;
};

/** The match as the bar and the event keys know it. */
export function useTimeline({ match, snapshot, kills, durationSeconds }: Input) {
  const { path } = match;
  const { data = noNotes } = useQuery(
    procedures.notes.getOnce.queryOptions({ videoSrc: videoSrcOf(path) }, { staleTime: Infinity }),
  );
  // The marks of hundreds may wait for whatever the user is doing.
  const notes = useDeferredValue(data);
  const leetify = useLeetifyFigures(path);

  // The library sends a match anew whenever a word of its sidecar changes: the progress of watching it, for one.
  const timeline = useMemo(
    () => matchTimeline({ match, durationSeconds, snapshot, kills, leetify }),
    [match, durationSeconds, snapshot, kills, leetify],
  );
  const marks = useMemo(
    () => noteMarkers(notes, durationSeconds, timeline.entries),
    [notes, durationSeconds, timeline],
  );
  const targets = useMemo(
    () =>
      jumpTargets({
        ...match,
        videoStartTime: match.videoStartTime ?? match.created,
        durationSeconds,
        filters: allEvents,
        notes,
        openingDuels: leetify.openingDuels ?? [],
        steamId: snapshot?.povSteamId ?? match.povPlayerSteamId,
        filteredRounds: [],
      }),
    [match, durationSeconds, notes, leetify, snapshot],
  );
  return { timeline, notes: marks, targets };
}

const noNotes: never[] = [];

import { useEffect, useState } from 'react';
import type { LibraryVideo } from '../../shared/records/library.ts';
import { client } from '../app/rpc/procedures.ts';
import { Bar, Empty, Loading } from '../kit/page-states.tsx';
import { usage } from '../usage/usage.ts';
import { useNudgeMs } from './clock/nudge.ts';
import type { VideoClock } from './clock/video-clock.ts';
import { useMatchInAddress } from './match-in-address.ts';
import { Playback } from './playback/playback.ts';
import { useStartPlace } from './playback/start-place.ts';
import { useVideo, useVideoHolder } from './playback/video-holder.ts';
import { type ReviewProps, reviewParts } from './review-parts.ts';
import { Stage } from './stage/stage.tsx';
import { useDemoSnapshot } from './use-demo-snapshot.ts';
import { useReplayView } from './view/use-replay-view.ts';

export function ReviewPage() {
  const { id, match } = useMatchInAddress();
  if (match) return <Review match={match} />;
  return (
    <div className="p-6">
      {id && match === undefined ? (
        <Loading label="Loading the match">
          <Bar width={240} height={20} />
        </Loading>
      ) : (
        <Empty title={id ? "This match isn't in your library any more" : 'No match open'}>
          Pick one from the match list.
        </Empty>
      )}
    </div>
  );
}

function usePlaybackOfPage() {
  const holder = useVideoHolder();
  const [playback] = useState(
    () =>
      new Playback(holder, {
        capture: (event, properties) => usage.capture(event, properties),
        readFrameTimes: (path) => client.video.frameTimes.query({ path }),
      }),
  );
  useEffect(() => playback.start(), [playback]);
  return playback;
}

function Review({ match }: { match: LibraryVideo }) {
  const playback = usePlaybackOfPage();
  const video = useVideo(playback.holder);
  const snapshot = useDemoSnapshot(match);
  const sync = snapshot?.sync ?? null;
  const clock: VideoClock = {
    sync,
    videoStartTime: match.videoStartTime ?? match.created,
    nudgeMs: useNudgeMs(match.path, sync),
  };
  const replayView = useReplayView();
  useStartPlace(playback, match);

  const { notes: Notes } = reviewParts;
  const shared: ReviewProps = { match, snapshot, video, clock, seek: playback.seek, now: playback.now };
  return (
    <div className="grid grid-cols-[minmax(0,1fr)_auto] grid-rows-[minmax(0,1fr)_auto]">
      <Stage {...shared} playback={playback} replayView={replayView} />
      {Notes && (
        <aside aria-label="Notes" className="w-72 border-l border-border bg-card">
          <Notes {...shared} />
        </aside>
      )}
    </div>
  );
}

import { Suspense } from 'react';
import type { LibraryVideo } from '../../shared/records/library.ts';
import { Bar, Empty, Loading } from '../kit/page-states.tsx';
import { useNudgeMs } from './clock/nudge.ts';
import type { VideoClock } from './clock/video-clock.ts';
import { useMatchInAddress } from './match-in-address.ts';
import { useStartPlace } from './playback/start-place.ts';
import { useReviewProgress } from './playback/review-progress.ts';
import { usePagePlayback } from './playback/use-page-playback.ts';
import { usePlaybackKeys } from './playback/use-playback-keys.ts';
import { useViewTime } from './playback/view-time.ts';
import { useVideo } from './playback/video-holder.ts';
import { type ReviewProps, reviewParts } from './review-parts.ts';
import { Stage } from './stage/stage.tsx';
import { Dock } from './timeline/dock.tsx';
import { useDemoSnapshot } from './use-demo-snapshot.ts';
import { viewOf } from './view/replay-view.ts';
import { ToolsRail } from './view/tools-rail.tsx';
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

function Review({ match }: { match: LibraryVideo }) {
  const { playback, playhead } = usePagePlayback();
  const video = useVideo(playback.holder);
  const snapshot = useDemoSnapshot(match);
  const sync = snapshot?.sync ?? null;
  const clock: VideoClock = {
    sync,
    videoStartTime: match.videoStartTime ?? match.created,
    nudgeMs: useNudgeMs(match.path, sync),
  };
  const hasPicture = !match.audioOnly && !match.demoOnly;
  const hasReplay = sync !== null;
  const replayView = useReplayView({ videoPath: match.path, hasReplay, hasPicture });
  const pressPicture = usePlaybackKeys(playback);
  useStartPlace(playback, video, match.path);
  useReviewProgress(video, match.path);
  useViewTime(match.path, () => ({
    defaultView: hasPicture ? 'pov' : '2d',
    hasReplay,
    settled: playback.get().durationSeconds > 0,
    view: viewOf(replayView.get()),
    playing: playback.get().isPlaying,
  }));

  const { notes: Notes } = reviewParts;
  const shared: ReviewProps = { match, snapshot, video, clock, seek: playback.seek, now: playback.now };
  return (
    <div className="grid grid-cols-[minmax(0,1fr)_auto_auto] grid-rows-[minmax(0,1fr)_auto]">
      <Stage {...shared} playback={playback} replayView={replayView} hasPicture={hasPicture} onPress={pressPicture} />
      {reviewParts.board && (
        <ToolsRail
          videoPath={match.path}
          replayView={replayView}
          hasReplay={hasReplay}
          noPicture={hasPicture ? undefined : 'This match has no recording to look at'}
        />
      )}
      {Notes && (
        <aside aria-label="Notes" className="w-72 border-l border-border bg-card">
          <Suspense>
            <Notes {...shared} />
          </Suspense>
        </aside>
      )}
      <Dock {...shared} playback={playback} playhead={playhead} />
    </div>
  );
}

/*
 * Puts one match on the page: playback, the replay view and the page surface are set up by hooks,
 * then handed to the stage, the tools, the notes and the dock. The match record is there from the
 * start, while the demo snapshot may come later, so several values fall back on the record until
 * then. One scoreboard value is shared by the replay view and the surface, and what most of the
 * parts need travels in one bundle of props.
 */
import { Suspense, useState } from 'react';
import type { LibraryVideo } from '../../shared/records/library.ts';
import { useNudgeMs } from './clock/nudge.ts';
import type { VideoClock } from './clock/video-clock.ts';
import { useReviewProgress, useShownMatch } from './playback/review-progress.ts';
import { useStartPlace } from './playback/start-place.ts';
import { usePagePlayback } from './playback/use-page-playback.ts';
import { usePlaybackKeys } from './playback/use-playback-keys.ts';
import { useVideo } from './playback/video-holder.ts';
import { useViewTime } from './playback/view-time.ts';
import { Notes, type ReviewProps } from './review-parts.ts';
import { Stage } from './stage/stage.tsx';
import { Dock } from './timeline/dock.tsx';
import { useDemoSnapshot } from './use-demo-snapshot.ts';
import { FollowedValue } from './view/followed-value.ts';
import type { Scoreboard } from './view/live-view.ts';
import type { ReviewHost } from './view/review-host.ts';
import { ToolsRail } from './view/tools-rail.tsx';
import { usePageSurface } from './view/use-page-surface.ts';
import { useReplayView } from './view/use-replay-view.ts';

type MatchReviewProps = { match: LibraryVideo; host?: ReviewHost };

// The board can come once the recording plays; a panel that comes later makes the page jump.
void Notes.preload();

/**
 * One object for all renders. A default written as a new literal in the parameters would give the
 * hooks another host each time.
 */
const alone: ReviewHost = {};

/** One match: its recording, the board, and its time along the bar. Each part keeps a model of its own. */
export function MatchReview({ match, host = alone }: MatchReviewProps) {
  const { playback, playhead } = usePagePlayback();
  const video = useVideo(playback.holder);
  const snapshot = useDemoSnapshot(match);
  const sync = snapshot?.sync ?? null;
  // Rebuilt on each render, so it picks up the sync when the snapshot brings it. Until then sync
  // is null, and a match without a start time of its own counts from when it was created.
  const clock: VideoClock = {
    sync,
    videoStartTime: match.videoStartTime ?? match.created,
    nudgeMs: useNudgeMs(match.path, sync),
  };
  const hasPicture = !match.audioOnly && !match.demoOnly;
  // The library knows before the demo's own record is here.
  const hasReplay = Boolean(match.demo?.hasSync);
  // The setter is left out on purpose: the object stays the same for the life of the component,
  // and its value changes inside it without a render here.
  const [scoreboard] = useState(() => new FollowedValue<Scoreboard>({ visible: false, tab: 'live' }));
  // The snapshot's player wins once it is loaded; the library's is used before that or when the
  // snapshot names none.
  const povSteamId = snapshot?.povSteamId ?? match.povPlayerSteamId;
  const replayView = useReplayView({
    videoPath: match.path,
    povSteamId,
    hasReplay,
    hasPicture,
    scoreboard,
    host,
  });
  const pressPicture = usePlaybackKeys(playback);
  useStartPlace(playback, video, match.path);
  useReviewProgress(video, match.path);
  useShownMatch(match.path);
  // Given as a function, so playback and the view are read when it is called and not frozen at
  // this render. A duration of 0 counts as not settled yet.
  useViewTime(match.path, () => ({
    defaultView: hasPicture ? 'pov' : '2d',
    hasReplay,
    settled: playback.get().durationSeconds > 0,
    view: replayView.view(),
    playing: playback.get().isPlaying,
  }));

  // Has to come after the replay view, which it takes in. The stage hands its board to
  // setReplayBoard, and the other parts get it back as replayBoard.
  const surface = usePageSurface({ playback, replayView, scoreboard, clock, bridge: host.bridge });

  const shared: ReviewProps = {
    match,
    snapshot,
    video,
    clock,
    seek: playback.seek,
    now: playback.now,
    captureTarget: surface.captureTarget,
    pen: surface.pen,
    replayBoard: surface.replayBoard,
  };
  return (
    <div className="grid grid-cols-[minmax(0,1fr)_auto_auto] grid-rows-[minmax(0,1fr)_auto]">
      <Stage
        {...shared}
        root={surface.root}
        playback={playback}
        playhead={playhead}
        replayView={replayView}
        hasPicture={hasPicture}
        onPress={pressPicture}
        onReplayBoard={surface.setReplayBoard}
      />
      <ToolsRail
        videoPath={match.path}
        replayView={replayView}
        pen={surface.pen}
        hasReplay={hasReplay}
        noPicture={hasPicture ? undefined : 'This match has no recording to look at'}
      />
      <aside aria-label="Notes" className="w-72 border-l border-border bg-card">
        <Suspense>
          <Notes {...shared} replayView={replayView} />
        </Suspense>
      </aside>
      <Dock {...shared} playback={playback} playhead={playhead} />
    </div>
  );
}

/*
 * Lays out the stage: a header for the match, the recording's picture, the replay board over it or
 * in its place, pinned notes and the pen. The replay view's store says whether a board is shown,
 * which one and in which mode. From that and the snapshot's sync a single board element is built,
 * which goes into one of two places. The picture box stays rendered in both cases, while the cards
 * that belong to the picture are left out when the board is full.
 */
import { type Ref, Suspense, useSyncExternalStore } from 'react';
import { mapDisplayName } from '../../../shared/maps/map-names.ts';
import type { LibraryVideo } from '../../../shared/records/library.ts';
import { readMatchScore } from '../../../shared/replay/match-score.ts';
import { cx } from '../../kit/class-names.ts';
import { OverRecording } from '../../kit/over-recording.tsx';
import { When } from '../../kit/when.tsx';
import { CoverageCard } from '../coverage/coverage-card.tsx';
import { PenOnStage } from '../pen/pen-on-stage.tsx';
import { PinTool } from '../notes/pin/pin-tool.tsx';
import { PinnedNotes } from '../notes/pin/pinned-notes.tsx';
import { ListPinButton } from '../../library/list/list-pin.tsx';
import { matchNameOf } from '../../library/triage/match-triage.ts';
import { ReviewTriage } from '../../library/triage/review-triage.tsx';
import type { Playback } from '../playback/playback.ts';
import type { Playhead } from '../playback/playhead.ts';
import { useSetting } from '../../settings/settings.ts';
import { useThemePalette } from '../../theme/theme-palettes.ts';
import { Board, type BoardProps, type ReviewProps } from '../review-parts.ts';
import type { ReplayViewModel } from '../view/replay-view.ts';
import { PictureTrouble } from './picture-trouble.tsx';
import { PictureBox } from './picture-box.tsx';
import { ScrubbingIndicator } from './scrubbing-indicator.tsx';

function MatchHeader({ match }: { match: LibraryVideo }) {
  const { metadata, created } = match;
  // The user's names are part of it.
  useSetting('videoTree');
  // Read again on every render; the setting hook above is called for its subscription alone, as
  // its result is not used.
  const name = matchNameOf(match);
  // Shown only when it differs from the match's name, so a match that is named after its map
  // doesn't say it twice.
  const map = metadata.mapName && mapDisplayName(metadata.mapName);
  // Without a score that part of the header is left out. A draw matches neither comparison and
  // keeps the plain text colour.
  const score = readMatchScore(metadata);
  return (
    <header className="absolute inset-x-0 top-0 flex h-10 items-center gap-2 pr-2 pl-1.5">
      <ListPinButton />
      <h1 className="flex min-w-0 items-baseline gap-2 whitespace-nowrap">
        <span className="truncate text-title">{name}</span>
        {score && (
          <span
            className={cx(
              'text-title font-stretch-semi-condensed',
              score.playerScore > score.opponentScore && 'text-good-ink',
              score.playerScore < score.opponentScore && 'text-bad-ink',
            )}
          >
            {score.playerScore}–{score.opponentScore}
          </span>
        )}
        {map && map !== name && <span className="text-muted-foreground">{map}</span>}
        <span className="text-muted-foreground">
          <When timeMs={metadata.timestamp || created} />
        </span>
      </h1>
      <span className="flex-1" />
      <ReviewTriage match={match} />
    </header>
  );
}

type StageProps = ReviewProps & {
  root: Ref<HTMLDivElement>;
  /**
   * When false, neither the coverage card nor the message about a broken picture is rendered.
   */
  hasPicture: boolean;

  playback: Playback;
  playhead: Playhead;
  replayView: ReplayViewModel;
  /** The picture itself is a button. */
  onPress(): void;
  onReplayBoard: BoardProps['onReplayBoard'];
};

/** The recording, and the board over it or in its place. */
export function Stage({
  root,
  playback,
  playhead,
  replayView,
  onPress,
  hasPicture,
  onReplayBoard,
  ...shared
}: StageProps) {
  // The remaining props go on as a whole to the board, the coverage card, the notes and the pin
  // tool, so a prop added to the review props reaches them all.
  const { match, snapshot } = shared;
  // Both functions are handed over detached from `replayView`, so they can't rely on `this`. `get`
  // has to answer the same object until something changes, or React would render again and again.
  const { shown, mode, board } = useSyncExternalStore(replayView.subscribe, replayView.get);
  // Needs the snapshot's sync as well as the wish to see the board. The element is used at one of
  // two places in the tree, so a change between full and overlay mounts the board anew and loses
  // any state kept inside it.
  const boardView = shown && snapshot?.sync && (
    // Its code may still be on its way: the recording plays meanwhile.
    <Suspense>
      <Board
        {...shared}
        mode={mode}
        board={board}
        onModeToggle={() => replayView.toggleMapMode()}
        onReplayBoard={onReplayBoard}
      />
    </Suspense>
  );
  const openBoard = () => replayView.setReplayView('2d');
  // Mode alone isn't enough: with `full` set but no sync there is no board to show, and the
  // recording must stay uncovered.
  const isFull = Boolean(boardView) && mode === 'full';
  const { boardBg } = useThemePalette(!isFull);
  // Serves twice: as the reason the pin tool gives for being unavailable, and, when undefined, as
  // the sign that the full 2D map is there for pinned notes to lie on.
  const noMap = isFull && board === '2d' ? undefined : 'Open the 2D board to pin comments on its map';
  // `data-picture-stage` is what the aspect and placement helpers search for from inside the
  // stage. The picture box is kept even under a full board, because the board runs on the
  // recording's time. The pen is keyed by the match's path, so another match starts with a fresh
  // one.
  return (
    <OverRecording
      ref={root}
      isCovered={isFull}
      data-picture-stage
      style={{ backgroundColor: boardBg }}
      className="relative min-w-0 text-foreground [--picture-aspect:1.7778]"
    >
      <MatchHeader match={match} />
      <PictureBox
        holder={playback.holder}
        path={match.path}
        identity={match.id || match.path}
        around={
          <>
            {!isFull && boardView && <div className="pointer-events-none absolute inset-0">{boardView}</div>}
            {hasPicture && !isFull && (
              <>
                <CoverageCard {...shared} playback={playback} playhead={playhead} onBoard={openBoard} />
                <PictureTrouble playback={playback} onBoard={snapshot?.sync ? openBoard : undefined} />
              </>
            )}
          </>
        }
      >
        <div className="absolute inset-0" onPointerDown={(event) => event.button === 0 && onPress()} />
        <ScrubbingIndicator holder={playback.holder} />
      </PictureBox>
      {isFull && (
        <div className="absolute inset-x-0 top-10 bottom-0" style={{ backgroundColor: boardBg }}>
          {boardView}
        </div>
      )}
      {!noMap && <PinnedNotes {...shared} />}
      <PenOnStage
        key={match.path}
        pen={shared.pen}
        view={isFull ? board : 'pov'}
        board={shared.replayBoard}
        tools={<PinTool {...shared} unavailable={noMap} />}
      />
    </OverRecording>
  );
}

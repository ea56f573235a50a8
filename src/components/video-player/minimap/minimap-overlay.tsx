import { useCallback, useRef, useState, useSyncExternalStore } from 'react';
import { artifactIdentityOf, demoSummaryOf } from '../../../shared/replay/demo-stamps.ts';
import { SyncChip } from '../clock/sync-chip.tsx';
import type { BoardProps } from '../review-parts.ts';
import { BoardCanvas } from './board-canvas.tsx';
import { BoardTools } from './board-tools.tsx';
import { BoardViewModel, boardViewStore } from './board-view-state.ts';
import { FloatingMinimap } from './floating-minimap.tsx';
import type { ReplayBoard } from './replay-board.ts';
import { useMapData, useRounds } from './use-board-data.ts';

/** The 2D board: small over the recording, or in its place. */
export function MinimapOverlay(props: BoardProps) {
  const { match, snapshot } = props;
  // Another match, or another demo of it, begins afresh.
  return <Board key={`${match.path}|${artifactIdentityOf(demoSummaryOf(snapshot))}`} {...props} />;
}

function Board({ match, snapshot, video, clock, now, mode, onModeToggle }: BoardProps) {
  const { path } = match;
  const board = useRef<ReplayBoard>(null);
  const wake = useCallback(() => board.current?.wake(), []);
  const [model] = useState(
    () =>
      new BoardViewModel(boardViewStore.read(path), {
        mayWrite: () => true,
        write: (view) => boardViewStore.write(path, { view }),
      }),
  );
  const view = useSyncExternalStore(model.subscribe, model.get);
  const [level, setLevel] = useState(0);
  const { info, store, isMissing } = useRounds(path, snapshot !== undefined, wake);
  const mapName = snapshot?.mapName;
  const map = useMapData(mapName);

  const onBoard = useCallback(
    (shown: ReplayBoard | null) => {
      board.current = shown;
      shown?.camera.set(boardViewStore.readCamera(path));
    },
    [path],
  );
  const canvas = (
    <BoardCanvas
      onBoard={onBoard}
      video={video}
      now={now}
      clock={clock}
      mapName={mapName}
      map={map}
      rounds={info?.rounds}
      roundsFailed={isMissing}
      store={store}
      mode={mode}
      povSteamId={snapshot?.povSteamId}
      levelPin={view.levelPin2d}
      trail={view.showTrails ? { seconds: view.trailSeconds, strength: 1 } : undefined}
      onRound={noRound}
      onLevel={setLevel}
    />
  );
  const chip = clock.sync && <SyncChip videoPath={path} sync={clock.sync} />;
  if (mode === 'overlay') {
    return (
      <FloatingMinimap chip={chip} onEnlarge={onModeToggle}>
        {canvas}
      </FloatingMinimap>
    );
  }
  return (
    <section aria-label="2D board" className="relative size-full overflow-hidden">
      {canvas}
      <div data-nodrag className="absolute bottom-13 left-3">
        {chip}
      </div>
      <BoardTools view={view} level={level} mapName={mapName} onChange={(changes) => model.change(changes)} />
    </section>
  );
}

const noRound = () => {};

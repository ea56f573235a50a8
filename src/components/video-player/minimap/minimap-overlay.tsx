/*
 * Ties one match's replay board to React: the canvas, its stored view, its rounds and, in full
 * mode, the roster, kill feed and tools around it. View settings are read from a store at mount,
 * and changes are written back through a model. The board object arrives through a callback and
 * stays in a ref, so it can be woken without a render. As the full board paints, it reports
 * moments, and the roster built from them goes into a store that roster and kill feed share.
 */
import { useCallback, useRef, useState, useSyncExternalStore } from 'react';
import { mapDisplayName } from '../../../shared/maps/map-names.ts';
import { artifactIdentityOf, demoSummaryOf } from '../../../shared/replay/demo-stamps.ts';
import { useCs2Running } from '../../app/app-state.ts';
import { usage } from '../../usage/usage.ts';
import { SyncChip } from '../clock/sync-chip.tsx';
import type { BoardProps } from '../review-parts.ts';
import { buildRoster, type RosterModel } from '../roster/build-roster.ts';
import { KillFeed, Roster, type RosterStore } from '../roster/roster.tsx';
import { FollowedValue } from '../view/followed-value.ts';
import { BoardCanvas } from './board-canvas.tsx';
import { BoardTools } from './board-tools.tsx';
import { type BoardViewState, BoardViewModel } from './board-view-model.ts';
import { boardViewStore } from './board-view-store.ts';
import type { MapCamera } from './board-view.ts';
import { FloatingMinimap } from './floating-minimap.tsx';
import { LegendButton } from './legend-card.tsx';
import { LosKey } from './los-key.tsx';
import { noMapControl } from './map-control.ts';
import type { ReplayBoard } from './replay-board.ts';
import type { RoundData } from './round-data.ts';
import { savePicture } from './save-picture.ts';
import { useMapData, useRounds } from './use-board-data.ts';

/** The 2D board: small over the recording, or in its place. */
export function MinimapOverlay(props: BoardProps) {
  // Board makes its model, roster store and board ref once per mount, so a changed key is what
  // replaces them all.
  const { match, snapshot } = props;
  // Another match, or another demo of it, begins afresh.
  return <Board key={`${match.path}|${artifactIdentityOf(demoSummaryOf(snapshot))}`} {...props} />;
}

function Board({ match, snapshot, video, clock, now, mode, onModeToggle, onReplayBoard }: BoardProps) {
  const { path } = match;
  const board = useRef<ReplayBoard>(null);
  // Keeps one identity across renders, and does nothing while there is no board yet.
  const wake = useCallback(() => board.current?.wake(), []);
  const [model] = useState(
    () =>
      new BoardViewModel(boardViewStore.read(path), {
        mayWrite: () => true,
        write: (view) => boardViewStore.write(path, { view }),
      }),
  );
  const view = useSyncExternalStore(model.subscribe, model.get);
  const [roster] = useState((): RosterStore => new FollowedValue<RosterModel | null>(null));
  const { info, store, isMissing } = useRounds(path, snapshot, wake);
  const isGameRunning = useCs2Running();
  const mapName = snapshot?.mapName;
  const map = useMapData(mapName);

  const isFull = mode === 'full';
  const mapControl = noMapControl;
  // Null just clears the ref. In full mode the camera stored for this match is put back.
  const onBoard = useCallback(
    (shown: ReplayBoard | null) => {
      board.current = shown;
      onReplayBoard(shown);
      // The small board begins with the whole map.
      if (isFull) shown?.camera.set(boardViewStore.readCamera(path));
    },
    [path, isFull, onReplayBoard],
  );
  // A drag reports many cameras, but each call restarts the timer. Moves at 0, 100 and 300 ms end
  // in one write at 700 ms, with the last camera.
  const keepCamera = useLater((mapCamera: MapCamera) => boardViewStore.write(path, { mapCamera }), keepCameraMs);
  // The board calls this for moves by hand alone, so its own moves while following the action
  // don't switch the following off.
  const onCamera = (mapCamera: MapCamera) => {
    // Whoever takes the map in hand wants to look elsewhere.
    if (view.autoCamera) model.change({ autoCamera: false });
    keepCamera(mapCamera);
  };
  // Compared with undefined because false is a toggle worth counting too. Auto camera that ends
  // through a move of the map goes straight to the model, so it isn't counted here.
  const change = (changes: Partial<BoardViewState>) => {
    const { showTrails, autoCamera } = changes;
    if (showTrails !== undefined) usage.capture('REPLAY_TRAILS_TOGGLED', { enabled: showTrails });
    if (autoCamera !== undefined) usage.capture('REPLAY_AUTO_CAMERA_TOGGLED', { enabled: autoCamera });
    model.change(changes);
  };
  // Runs from the board's painting, up to eight times per second of the match. The result goes
  // into the roster store instead of React state, so this component needn't render for it.
  const onMoment = ({ data, ser, sideInput }: RoundData, tick: number) => {
    const rounds = info?.rounds ?? [];
    roster.set(buildRoster({ data, ser, sideInput, rounds, tick, displayPovSteamId: snapshot?.povSteamId }));
  };
  // The two modes put this element under different parents, so React mounts the canvas anew when
  // the mode changes, and the board is handed over again.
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
      isGameRunning={isGameRunning}
      mode={mode}
      povSteamId={snapshot?.povSteamId}
      levelPin={view.levelPin2d}
      mapControl={mapControl}
      trail={view.showTrails ? { seconds: view.trailSeconds, strength: 1 } : undefined}
      onMoment={isFull ? onMoment : undefined}
      autoCamera={isFull && view.autoCamera}
      onCamera={isFull ? onCamera : undefined}
    />
  );
  const chip = clock.sync && <SyncChip videoPath={path} sync={clock.sync} />;
  if (!isFull) {
    return (
      <FloatingMinimap chip={chip} onEnlarge={onModeToggle}>
        {canvas}
      </FloatingMinimap>
    );
  }
  return (
    <section aria-label="2D board" className="relative size-full overflow-hidden [container-type:size]">
      {canvas}
      <Roster store={roster} />
      {map && !map.radars.some(Boolean) && (
        <p className="pointer-events-none absolute inset-x-0 top-2 text-center text-micro text-muted-foreground">
          No map picture for {mapDisplayName(mapName!)}
        </p>
      )}
      <div className="absolute bottom-13 left-3">{chip}</div>
      {mapControl.seen && <LosKey fog={mapControl.seen.fogMask} />}
      {mapControl.legend && <LegendButton model={mapControl.legend} />}
      <div className="absolute right-3 bottom-3 flex flex-col items-end gap-2">
        <KillFeed store={roster} />
        <BoardTools
          view={view}
          mapName={mapName}
          onChange={change}
          onSavePicture={() => board.current && void savePicture(board.current, path)}
        />
      </div>
    </section>
  );
}

const keepCameraMs = 400;

/** Calls once things have been quiet for a while. */
function useLater<Value>(call: (value: Value) => void, quietMs: number) {
  // Held in a ref so that the next render's function can still clear it. Unmounting doesn't cancel
  // it: a last camera is still stored, under the path it was reported for.
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  return (value: Value) => {
    clearTimeout(timer.current);
    timer.current = setTimeout(() => call(value), quietMs);
  };
}

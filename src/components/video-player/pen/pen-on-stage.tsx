/*
 * Puts the pen's canvas, its bar and its shortcuts over the stage. The view decides which space
 * the strokes belong to: the pen is told of it, and the overlay looks up the matching box whenever
 * it needs one. The layer itself lets the pointer through; the bar takes it, and so does the
 * canvas while the pen is on.
 */
import { type ReactNode, useEffect, useRef, useSyncExternalStore } from 'react';
import { useShortcut } from '../../keys/use-shortcut.ts';
import { usage } from '../../usage/usage.ts';
import type { ReplayBoard } from '../minimap/replay-board.ts';
import type { ReplayView } from '../view/replay-view.ts';
import { drawnBox } from './drawn-box.ts';
import { DrawingOverlay } from './drawing-overlay.tsx';
import { PenBar } from './pen-bar.tsx';
import type { PenModel } from './pen.ts';

/**
 * The event reports the state after the change.
 */
export function togglePen(pen: PenModel) {
  const enabled = !pen.isOn();
  pen.setOn(enabled);
  usage.capture('DRAW_MODE_TOGGLE', { enabled });
}

const spaceOf = { pov: 'picture', '2d': 'board', '3d': 'stage' } as const;

type PenOnStageProps = {
  pen: PenModel;
  view: ReplayView;
  board(): ReplayBoard | null;
  /** Beside the pen's own. */ tools?: ReactNode;
};

/** Draws over the recording, or on the board's map, where a drawing stays in its place when the map is moved. */
export function PenOnStage({ pen, view, board, tools }: PenOnStageProps) {
  const layer = useRef<HTMLDivElement>(null);
  const space = spaceOf[view];
  const { isOn } = useSyncExternalStore(pen.subscribe, pen.getState);
  // Strokes are committed and erased in the pen's current space, so it has to follow the view.
  useEffect(() => pen.change({ space }), [pen, space]);
  // A drawing belongs to its match.
  useEffect(() => () => pen.local.clear(), [pen]);
  useShortcut('draw.toggle', () => togglePen(pen));
  // While the pen is off, these keys take nothing back.
  useShortcut('draw.undo', pen.undo, { enabled: isOn });
  return (
    <div ref={layer} className="pointer-events-none absolute inset-0">
      <DrawingOverlay pen={pen} boxOf={() => drawnBox(space, layer.current!, board())} />
      {isOn && (
        <div
          data-picture-cover
          className="pointer-events-auto absolute inset-x-0 bottom-2 mx-auto flex w-fit gap-1 rounded-md border border-border bg-popover p-1 shadow-pop"
        >
          {tools}
          <PenBar pen={pen} hasTools />
        </div>
      )}
    </div>
  );
}

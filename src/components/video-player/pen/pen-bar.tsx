/*
 * Shows a pen's state as a toolbar and sends each press back to the PenModel. It holds no state of
 * its own: the bar subscribes to the model and reads tool, colour and strokes from it again. The
 * tools appear only on request; the colours, undo and clear are there in either case.
 */
import {
  ArrowCounterClockwiseIcon,
  ArrowUpRightIcon,
  EraserIcon,
  LineSegmentIcon,
  PencilSimpleIcon,
} from '@phosphor-icons/react';
import { useSyncExternalStore } from 'react';
import { useChord } from '../../keys/keybinds-store.ts';
import { Button, IconButton } from '../../kit/button.tsx';
import { Swatches } from '../../kit/swatches.tsx';
import { penColors, type PenModel, type PenTool } from './pen.ts';

/**
 * `as const satisfies` checks each `tool` against PenTool and still keeps its literal type.
 */
const tools = [
  { tool: 'pen', label: 'Pen', icon: PencilSimpleIcon },
  { tool: 'arrow', label: 'Arrow', icon: ArrowUpRightIcon },
  { tool: 'line', label: 'Line', icon: LineSegmentIcon },
  { tool: 'eraser', label: 'Eraser', icon: EraserIcon },
] as const satisfies { tool: PenTool; label: string; icon: unknown }[];

const nothingDrawn = "You haven't drawn anything";

/** The pen's colours, and what takes back. */
type PenBarProps = { pen: PenModel; /** Beside the colours. */ hasTools?: boolean; className?: string };

export function PenBar({ pen, hasTools = false, className = '' }: PenBarProps) {
  const { tool, color } = useSyncExternalStore(pen.subscribe, pen.getState);
  // As a boolean, this asks for a new render only when the first stroke comes or the last one
  // goes, not for those between.
  const hasStrokes = useSyncExternalStore(pen.subscribe, () => pen.getStrokes().length > 0);
  // Passed without its object, as `pen.undo` and `pen.clear` are below, so these have to work
  // without `this`.
  const canUndo = useSyncExternalStore(pen.subscribe, pen.canUndo);
  const chord = useChord('draw.undo');
  return (
    <div role="toolbar" aria-label="Pen" className={`flex items-center gap-1 ${className}`}>
      {hasTools &&
        tools.map((one) => (
          <IconButton
            key={one.tool}
            size="small"
            icon={one.icon}
            label={one.label}
            aria-pressed={tool === one.tool}
            className={tool === one.tool ? 'text-primary!' : ''}
            onClick={() => pen.change({ tool: one.tool })}
          />
        ))}
      <span className={hasTools ? 'mx-1.5' : 'mr-1.5 ml-0.5'}>
        <Swatches label="Pen color" colors={penColors} value={color} onChange={(next) => pen.change({ color: next })} />
      </span>
      <IconButton
        size="small"
        icon={ArrowCounterClockwiseIcon}
        label="Undo (right click)"
        chord={chord}
        disabledReason={canUndo ? undefined : nothingDrawn}
        onClick={pen.undo}
      />
      <Button look="quiet" size="small" disabledReason={hasStrokes ? undefined : nothingDrawn} onClick={pen.clear}>
        Clear
      </Button>
    </div>
  );
}

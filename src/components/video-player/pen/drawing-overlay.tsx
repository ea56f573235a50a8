import { useEffect, useEffectEvent, useRef, useSyncExternalStore } from 'react';
import { cx } from '../../kit/class-names.ts';
import { wheelThroughAttribute } from '../minimap/middle-pan.ts';
import type { Box } from './paint-strokes.ts';
import { PenLayer } from './pen-layer.ts';
import type { PenModel } from './pen.ts';

type DrawingOverlayProps = {
  pen: PenModel;
  /** What the pen draws on, in window pixels; the whole overlay, unless that is known. */
  boxOf?(): Box | undefined;
};

/** Lies over what is drawn on and fills its parent. Everything passes through it while the pen is off. */
export function DrawingOverlay({ pen, boxOf }: DrawingOverlayProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const { isOn, pick } = useSyncExternalStore(pen.subscribe, pen.getState);
  const readBox = useEffectEvent(() => {
    const box = boxOf?.();
    return box?.width && box.height ? box : canvas.current!.getBoundingClientRect();
  });
  useEffect(() => new PenLayer(canvas.current!, pen, () => readBox()).start(), [pen]);
  return (
    <canvas
      ref={canvas}
      data-capture-pen
      {...{ [wheelThroughAttribute]: '' }}
      className={cx(
        'absolute inset-0 size-full touch-none',
        isOn ? 'pointer-events-auto' : 'pointer-events-none',
        pick ? 'cursor-cell' : 'cursor-crosshair',
      )}
    />
  );
}

/*
 * Ties a ReplayBoard to a canvas element and to React's life cycle. One effect creates the board,
 * hands it out and takes everything down again; another wakes it on events and frames of the
 * video; a third passes it the current inputs after every render. The board is kept in state so
 * that the other two run again once it exists.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { currentThemePalette, darkThemePalette, useThemePalette } from '../../theme/theme-palettes.ts';
import { boardPanAttribute, forwardMiddlePress, forwardWheel } from './middle-pan.ts';
import { type BoardInputs, ReplayBoard } from './replay-board.ts';
import { forgetTextSprites } from './labels/text-sprites.ts';

const mediaEvents = ['play', 'playing', 'pause', 'seeking', 'seeked', 'ratechange', 'loadeddata', 'ended'] as const;
/**
 * A live query: matches is read at each update, so a changed setting reaches the board with the
 * next render.
 */
const calm = matchMedia('(prefers-reduced-motion: reduce)');

type BoardCanvasProps = Omit<BoardInputs, 'palette' | 'reducedMotion'> & {
  /** The board while it is shown, then null. */
  onBoard(board: ReplayBoard | null): void;
};

/** The board's one canvas, as large as its parent. */
export function BoardCanvas({ onBoard, ...inputs }: BoardCanvasProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const [board, setBoard] = useState<ReplayBoard>();
  useThemePalette();

  // Runs again whenever onBoard changes, which disposes the board and builds a new one. Callers
  // need to pass a function that stays the same.
  useLayoutEffect(() => {
    const created = new ReplayBoard(canvas.current!);
    setBoard(created);
    onBoard(created);
    const stopCamera = created.camera.follow(canvas.current!);
    // Only the last entry counts. Its contentRect is in CSS pixels, though the observed box is in
    // device pixels.
    const sizes = new ResizeObserver((entries) => {
      const { width, height } = entries.at(-1)!.contentRect;
      created.resize(Math.round(width), Math.round(height));
    });
    const parent = canvas.current!.parentElement!;
    // Also heard when the window goes to a screen with finer pixels.
    sizes.observe(parent, { box: 'device-pixel-content-box' });
    // The observer reports only later, so the first size is set by hand.
    created.resize(parent.clientWidth, parent.clientHeight);
    const onFonts = () => {
      forgetTextSprites();
      created.redrawGround();
    };
    document.fonts.addEventListener('loadingdone', onFonts);
    // Listens in the capture phase, and the removal below has to say so too, or the listener would
    // stay.
    window.addEventListener('pointerdown', forwardMiddlePress, true);
    window.addEventListener('wheel', forwardWheel, { passive: false });
    return () => {
      document.fonts.removeEventListener('loadingdone', onFonts);
      window.removeEventListener('pointerdown', forwardMiddlePress, true);
      window.removeEventListener('wheel', forwardWheel);
      sizes.disconnect();
      stopCamera();
      created.dispose();
      onBoard(null);
    };
  }, [onBoard]);

  const { video } = inputs;
  useEffect(() => {
    if (!video || !board) return;
    for (const event of mediaEvents) video.addEventListener(event, board.wake);
    // After a seek the frame may come long after the event that announces it.
    const onFrame = () => {
      board.wake();
      callback = video.requestVideoFrameCallback(onFrame);
    };
    // Each request is good for one frame, so onFrame asks again. The variable holds the newest
    // handle, which is the one the cleanup must cancel.
    let callback = video.requestVideoFrameCallback(onFrame);
    return () => {
      video.cancelVideoFrameCallback(callback);
      for (const event of mediaEvents) video.removeEventListener(event, board.wake);
    };
  }, [video, board]);

  // Has no dependency list, as inputs is a new object on every render. The first run finds no
  // board; setBoard then causes a second render before the browser paints.
  useLayoutEffect(() => {
    const isOverRecording = canvas.current!.closest('.dark') !== null;
    board?.update({
      ...inputs,
      palette: isOverRecording ? darkThemePalette() : currentThemePalette(),
      reducedMotion: calm.matches,
    });
  });
  return (
    <canvas
      ref={canvas}
      role="img"
      {...{ [boardPanAttribute]: '' }}
      className="absolute inset-0 size-full touch-none"
    />
  );
}

import type { SeekEngine } from './seek-engine.ts';

/** Recordings have 60 frames a second unless their own list says otherwise. */
const framesPerSecond = 60;
const mostRetries = 4;
const retryMs = 40;

/** Shows the next frame in a direction, from the one last painted. */
export function stepFrame(engine: SeekEngine, direction: 1 | -1) {
  const { video } = engine;
  video.pause();
  const listed = engine.stepTime(direction);
  if (listed === null) return;
  if (listed !== undefined) return engine.seek(listed);

  const painted = engine.paintedSeconds();
  const target = engine.pendingTarget();
  if (target !== undefined || painted === undefined) {
    const frame = Math.floor((target ?? video.currentTime) * framesPerSecond) + direction;
    return engine.seek((Math.max(0, frame) + 0.5) / framesPerSecond);
  }
  feelForward(engine, { painted, direction, attempt: 0 });
}

/** Where a frame lasts longer than expected the same one shows again: then a longer step has to do. */
function feelForward(engine: SeekEngine, step: { painted: number; direction: 1 | -1; attempt: number }) {
  const { painted, direction, attempt } = step;
  const { video } = engine;
  const hasMoved = () => ((engine.paintedSeconds() ?? painted) - painted) * direction > 0;
  engine.seek(painted + (direction * (attempt + 1.5)) / framesPerSecond, () => {
    const isAtEnd = video.currentTime <= 0 || video.currentTime >= video.duration;
    if (attempt >= mostRetries || isAtEnd) return;
    // The new frame, if there is one, comes right after.
    setTimeout(() => {
      if (!hasMoved() && engine.pendingTarget() === undefined) feelForward(engine, { ...step, attempt: attempt + 1 });
    }, retryMs);
  });
}

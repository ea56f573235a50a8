/*
 * Plays through a quit with a pretended shell, saves and services. Each step adds a word to one
 * story, and the tests compare its order. The sequence asks for the quit again by itself, so a
 * test calls `quit` just for what the user does and then waits for `ended`.
 */
import { expect, test, vi } from 'vitest';
import { QuitSequence } from './quit.ts';

/** A shell whose quit asks the sequence, as the real ones do. */
function setUp({ saving = 0, fits = true }: { saving?: number; fits?: boolean } = {}) {
  const story: string[] = [];
  let count = saving;
  let settle = (_settled: boolean) => {};
  const ended = vi.fn();
  const quit = () => {
    if (sequence.mayQuit()) ended();
  };
  const sequence = new QuitSequence({
    saves: {
      count: () => count,
      canFinishWithin: () => fits,
      // Keeps the promise open until `finishSave` settles it. The given time limit is ignored, so
      // a hold can't run out here.
      settled: () => new Promise((resolve) => (settle = resolve)),
    },
    onHold: () => story.push('hold'),
    onHeld: ({ settled }) => story.push(`held ${settled}`),
    stops: [
      () => void story.push('stop a'),
      () => {
        story.push('stop b');
        // Proves that a service that fails keeps neither the flush nor the end of the app from
        // coming.
        throw new Error('broken');
      },
    ],
    flushes: [async () => void story.push('flush')],
    quit,
    log: { info: (message) => message.startsWith('[quit]') && story.push(message.slice(7, 35)), error: () => {} },
    quitWaitMs: 1000,
    stopWaitMs: 1000,
  });
  const finishSave = () => {
    count = 0;
    settle(true);
  };
  return { story, quit, ended, finishSave };
}

/**
 * The stops appear twice because the last pass, which allows the end, calls them once more after
 * the flush.
 */
const cleanUp = ['stop a', 'stop b', 'flush', 'stop a', 'stop b'];

test('without a save the services stop, the rest is flushed, and the app ends once', async () => {
  const { story, quit, ended } = setUp();
  quit();
  quit();
  await vi.waitFor(() => expect(ended).toHaveBeenCalledOnce());
  expect(story).toEqual(cleanUp);
});

test('a save that can finish holds the quit until it is done', async () => {
  const { story, quit, ended, finishSave } = setUp({ saving: 1 });
  quit();
  // Both are there without waiting, since the hold runs up to its first await within `quit`. The
  // log text is cut to 28 characters.
  expect(story).toEqual(['a match video is still savin', 'hold']);
  finishSave();
  await vi.waitFor(() => expect(ended).toHaveBeenCalled());
  expect(story.slice(2)).toEqual(['held true', ...cleanUp]);
});

test('a second quit during the hold goes straight on', async () => {
  const { story, quit, ended } = setUp({ saving: 1 });
  quit();
  quit();
  await vi.waitFor(() => expect(ended).toHaveBeenCalled());
  // The save never settles here, so no "held" appears: the first quit has used up the one hold.
  expect(story.slice(2)).toEqual(cleanUp);
});

test('a paced save with too much left is finished at the next launch', async () => {
  const { story, quit, ended } = setUp({ saving: 1, fits: false });
  quit();
  await vi.waitFor(() => expect(ended).toHaveBeenCalled());
  expect(story).toEqual(['a match video is saving at i', ...cleanUp]);
});
